import { join } from 'node:path';
import { readColors, readPicture, readSound } from 'test/helpers/film';
import { makeFolder } from 'test/helpers/folder';
import { addWidget } from 'test/helpers/showcase';
import { WidgetStudio } from 'test/helpers/widget-studio';
import { afterAll, beforeAll, expect, test } from 'vitest';

const folder = makeFolder();
const item = `views.activeScene.getNodeByName('Alert Box')`;
const size = (width: number, height: number) => ({
  ...{ baseWidth: width, baseHeight: height },
  ...{ outputWidth: width, outputHeight: height },
});

let app: WidgetStudio;

const soon = <T>(read: () => Promise<T> | T) => expect.poll(read, { timeout: 20_000 });

beforeAll(async () => {
  app = await WidgetStudio.start();
  await app.call('VideoSettingsService', 'setSettings', size(640, 360));
  await app.call('SettingsService', 'setSettingsPatch', {
    Output: { FilePath: folder, RecFormat: 'mp4' },
  });
});
afterAll(async () => expect(await app.stop()).not.toContain('[error]'));

/** The amplitude of the alert's tone in the tenth of a second that has most of it. */
function findTone(samples: Float32Array) {
  const length = 4800;
  let loudest = 0;
  for (let start = 0; start + length <= samples.length; start += length) {
    let [real, imaginary] = [0, 0];
    for (let index = start; index < start + length; index++) {
      const phase = (2 * Math.PI * 880 * index) / 48_000;
      real += samples[index] * Math.cos(phase);
      imaginary += samples[index] * Math.sin(phase);
    }
    loudest = Math.max(loudest, (2 * Math.hypot(real, imaginary)) / length);
  }
  return loudest;
}

test('a recording holds a test alert in the colour that it was given, and its sound', async () => {
  const { studio, online } = app;
  const dialog = await addWidget(studio, 'Alert Box');
  await dialog.button('Donation').click();
  await dialog.page.getByText('Font Settings').click();
  await dialog.type('Text Color', '#ff0080');
  await dialog.close();
  await soon(() => online.widgets.settingsOf('alertbox').donation_font_color).toBe('#ff0080');
  await soon(() => app.readPreviews()).toEqual([]);
  await soon(() => online.widgets.pagesOf('alertbox')).toBe(1);
  await app.read('ScenesService', `${item}.setTransform({ position: { x: 0, y: 0 } })`);

  const footer = (await studio.page('main')).getByRole('contentinfo');
  const press = (name: string) => footer.getByRole('button', { name, exact: true }).click();
  const status = () => app.read('StreamingService', 'state.recordingStatus');
  await press('Start Recording');
  await soon(status).toBe('recording');
  await press('Test Widgets');
  // They leave a second apart. A busy machine can be too late with the sound of one, or of several.
  for (let count = 1; count <= 6; count++) {
    await press('Tip');
    await soon(() => online.widgets.alerts).toHaveLength(count);
  }
  await press('Stop Recording');
  await soon(status).toBe('offline');

  const readFiles = () =>
    app.read<string[]>('RecordingModeService', 'views.sortedRecordings.map(r => r.filename)');
  await soon(readFiles).toHaveLength(1);
  const [file] = await readFiles();
  const end = (await readColors(file)).length / 10;
  const [red, green, blue] = (await readPicture(file, end - 0.5))(30, 30);
  expect(Math.max(255 - red, green, Math.abs(blue - 128))).toBeLessThan(30);
  // The file's 0.6, at half the volume.
  expect(findTone(await readSound(file))).toBeGreaterThan(0.1);
});

test('an exported widget lands in the same place on a canvas of another size', async () => {
  const file = join(folder, 'alerts.widget');
  const place = '{ position: { x: 160, y: 90 }, scale: { x: 0.25, y: 0.5 } }';
  await app.read('ScenesService', `${item}.setTransform(${place})`);
  await app.call(
    'WidgetsService',
    'saveWidgetFile',
    file,
    await app.read('ScenesService', `${item}.id`),
  );
  await app.call('VideoSettingsService', 'setSettings', size(1280, 720));
  const sceneId = await app.read('ScenesService', `createScene('Other', { makeActive: true }).id`);
  await app.call('WidgetsService', 'loadWidgetFile', file, sceneId);
  await soon(() => app.read('ScenesService', `${item}?.transform`)).toMatchObject({
    position: { x: 320, y: 180 },
    scale: { x: 0.5, y: 1 },
  });
});
