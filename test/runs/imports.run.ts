import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Dialog } from 'test/helpers/dialog';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { dismissTips, RowList } from 'test/helpers/editor';
import { makeFolder } from 'test/helpers/folder';
import { readMeter } from 'test/helpers/meter';
import { paint } from 'test/helpers/paint';
import { type Color, Preview } from 'test/helpers/preview';
import { openSettings } from 'test/helpers/settings';
import { SoundServer } from 'test/helpers/sound-server';
import { RunningStudio } from 'test/helpers/studio';
import { startOnlineServices } from 'test/stand-ins/online-services';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';

const red: Color = [255, 0, 0];
const blue: Color = [0, 0, 255];
const yellow: Color = [255, 255, 0];
const white: Color = [255, 255, 255];
const black: Color = [0, 0, 0];
const patiently = { timeout: 20_000 };
/** Two studios start one after the other. */
const twoStarts = 180_000;

let display: PrivateDisplay;
beforeAll(async () => {
  display = await startDisplay();
});
afterAll(() => display.stop());

async function start(environment: NodeJS.ProcessEnv, folder?: string) {
  const studio = new RunningStudio({
    environment: { ...display.environment, ...environment },
    folder,
  });
  onTestFinished(() => studio.closeAndRemoveData());
  const preview = await Preview.find(studio);
  await dismissTips(studio);
  const ask = (service: string, member: string) =>
    studio.evaluate('main', `sm.getResource('${service}').${member}`);
  return { studio, preview, ask };
}

test(
  'an exported scene looks the same in a fresh studio with a smaller canvas',
  async () => {
    const [originals, folder] = [makeFolder(), makeFolder()];
    const archive = join(folder, 'Show.overlay');
    // Plays the user at the file dialog.
    writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho '${archive}'\n`, { mode: 0o755 });
    const [picture, mask, badge, film] = await Promise.all([
      paint(join(originals, 'picture.png'), 'red', '400x400'),
      paint(join(originals, 'mask.png'), 'black', '400x400'),
      // The preset makes it yellow.
      paint(join(originals, 'badge.png'), 'blue', '800x400'),
      paint(join(originals, 'film.mkv'), 'blue', '640x360'),
    ]);
    async function showsTheScene(preview: Preview) {
      const expected: [number, number, Color][] = [
        [480, 480, red],
        [520, 480, black],
        [1620, 440, blue],
        [1660, 440, black],
        [160, 800, white],
        [1340, 720, yellow],
        [1380, 720, black],
        [1700, 800, black],
      ];
      for (const [x, y, color] of expected) await preview.shows(x, y, color);
    }

    const author = await start({ PATH: `${folder}:${process.env.PATH}` });
    await author.studio.evaluate(
      'main',
      `{
      const scenes = sm.getResource('ScenesService');
      const run = (...command) => sm.getResource('EditorCommandsService').executeCommand(...command);
      const add = (sceneId, name, type, settings, x, y) =>
        run('CreateNewItemCommand', sceneId, name, type, settings, { initialTransform: { position: { x, y } } });
      const scene = scenes.views.activeScene;
      add(scene.id, 'Picture', 'image_source', { file: '${picture}' }, 100, 100);
      add(scene.id, 'Masked', 'image_source', { file: '${picture}' }, 1500, 600);
      const filters = sm.getResource('SourceFiltersService');
      const masked = scene.getNodeByName('Masked').sourceId;
      run('AddFilterCommand', masked, 'mask_filter', 'Mask');
      filters.setSettings(masked, 'Mask', { type: 'color_mask', image_path: '${mask}' });
      add(scene.id, 'Film', 'ffmpeg_source', { local_file: '${film}', clearWhenEnded: false }, 1000, 100);
      add(scene.id, 'Text', 'text_gdiplus', { text: '██', font: { face: 'DejaVu Sans', size: 200 } }, 100, 700);
      const inner = scenes.createScene('Inner');
      add(inner.id, 'Badge', 'image_source', { file: '${badge}' }, 0, 0);
      filters.addPresetFilter(inner.getNodeByName('Badge').sourceId, 'luts/inverted.png');
      run('CreateExistingItemCommand', scene.id, inner.id);
      const nested = scene.getNodeByName('Inner');
      nested.setTransform({ position: { x: 960, y: 540 }, scale: { x: 0.5, y: 0.5 } });
      run('CreateFolderCommand', scene.id, 'Folder', nested.getSelection());
      sm.getResource('SelectionService').views.globalSelection.reset();
    }`,
    );
    await showsTheScene(author.preview);
    const settings = await openSettings(author.studio, 'Scene Collections');
    await settings.getByRole('button', { name: 'Export Overlay File' }).click();
    await settings.getByRole('status').getByText('Successfully saved Show.overlay').waitFor();
    await author.studio.close();
    rmSync(originals, { recursive: true });

    const online = await startOnlineServices();
    onTestFinished(() => online.stop());
    const address = online.overlays.publish(readFileSync(archive));
    const { studio, preview, ask } = await start({});
    await ask('VideoSettingsService', 'setSettings({ baseWidth: 1280, baseHeight: 720 })');
    await ask('SceneCollectionsService', `actions.return.installOverlay('${address}', 'Show')`);
    // The preview takes positions as on a canvas of 1920x1080.
    await showsTheScene(preview);
    expect(await ask('VideoSettingsService', 'baseWidth')).toBe(1280);
    const sources = new RowList(studio, preview.page, 'Sources');
    await expect
      .poll(() => sources.readTitles(), patiently)
      .toEqual(['Folder', 'Text', 'Film', 'Masked', 'Picture']);
  },
  twoStarts,
);

test('a collection of OBS Studio on Linux is imported, seen and heard', async () => {
  const folder = makeFolder();
  const scenes = join(folder, 'obs-studio/basic/scenes');
  mkdirSync(scenes, { recursive: true });
  const file = await paint(join(folder, 'square.png'), 'red', '100x100');
  const bounds = { bounds: { x: 800, y: 400 }, bounds_type: 2, bounds_align: 0 };
  const item = { name: 'Square', pos: { x: 200, y: 200 }, ...bounds };
  const collection = {
    current_scene: 'Stage',
    sources: [
      { id: 'scene', name: 'Pause', settings: { items: [] } },
      { id: 'scene', name: 'Stage', settings: { items: [item] } },
      { id: 'image_source', name: 'Square', settings: { file } },
    ],
    AuxAudioDevice1: {
      id: 'pulse_input_capture',
      name: 'Voice',
      settings: { device_id: 'microphone' },
    },
  };
  writeFileSync(join(scenes, 'My_Show.json'), JSON.stringify(collection));
  writeFileSync(join(scenes, 'Broken.json'), '{');
  const sound = await SoundServer.start();
  onTestFinished(() => sound.stop());

  const { studio, preview, ask } = await start(sound.environment, folder);
  await ask('SceneCollectionsService', 'showManageWindow()');
  const dialog = await Dialog.find(studio);
  await dialog.page.getByRole('button', { name: /^Import from OBS/ }).click();
  await dialog.page.getByText('Broken.json').waitFor();
  await dialog.button('OK').click();
  await dialog.page.getByText('My Show', { exact: true }).waitFor();

  for (const x of [420, 780]) await preview.shows(x, 580, red);
  for (const x of [380, 820]) await preview.shows(x, 580, black);
  const row = preview.page.getByRole('group', { name: 'Voice' });
  expect(await readMeter(studio, row)).toBeLessThan(-50);
  sound.playTone('room', 1000, 0.5);
  await expect.poll(() => readMeter(studio, row), patiently).toBeGreaterThan(-10);
  expect(await ask('AppService', 'state.errorAlert'), studio.log).toBe(false);
});
