import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { type Color, Preview } from 'test/helpers/preview';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { afterAll, beforeAll, expect, test } from 'vitest';

let display: PrivateDisplay;
let studio: RunningStudio;
let preview: Preview;
let block: string;

const orange: Color = [200, 100, 40];

const call = <T>(service: string, member: string) =>
  studio.evaluate<T>('main', `sm.getResource('${service}').${member}`);

const shows = (color: Color) => preview.shows(100, 100, color);

beforeAll(async () => {
  display = await startDisplay();
  studio = new RunningStudio({ environment: display.environment });
  preview = await Preview.find(studio);
  const settings = JSON.stringify({ color: 0xff2864c8, width: 400, height: 400 });
  const scene = await call('ScenesService', 'views.activeSceneId');
  block = await call(
    'EditorCommandsService',
    `executeCommand('CreateNewItemCommand', '${scene}', 'Block', 'color_source', ${settings}).sourceId`,
  );
  await shows(orange);
});
afterAll(async () => {
  await studio.closeAndRemoveData();
  await display.stop();
});

test('each visual preset gives the preview a colour of its own', async () => {
  const choose = (path: string) =>
    call('SourceFiltersService', `addPresetFilter('${block}', '${path}')`);
  await choose('luts/inverted.png');
  await shows([55, 155, 215]);
  await choose('luts/grayscale.png');
  await shows([117, 117, 117]);

  const presets = await call<{ value: string }[]>(
    'SourceFiltersService',
    'views.presetFilterOptions',
  );
  await call('SourceFiltersService', `removePresetFilter('${block}')`);
  await shows(orange);
  const seen = new Set([String(await preview.colorAt(100, 100))]);
  for (const { value } of presets.slice(1)) {
    const count = seen.size;
    await choose(value);
    await waitFor(
      value,
      async () => seen.add(String(await preview.colorAt(100, 100))).size > count,
    );
  }
  expect(seen.size).toBe(11);
  await call('SourceFiltersService', `removePresetFilter('${block}')`);
});

test('a filter from a window is seen, and undone', async () => {
  const filters = JSON.stringify([
    { name: 'Dark', type: 'color_filter', settings: { brightness: -1 } },
  ]);
  await call(
    'EditorCommandsService',
    `executeCommand('PasteFiltersCommand', '${block}', ${filters})`,
  );
  await shows([0, 0, 0]);
  await call('EditorCommandsService', 'undo()');
  await shows(orange);
  expect(studio.log).not.toMatch(/\[error\]|can't be used/);
});
