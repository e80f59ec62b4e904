import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { promisify } from 'node:util';
import type { Page } from 'playwright-core';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { answerBox, dropFiles, RowList } from 'test/helpers/editor';
import { readSound } from 'test/helpers/film';
import { makeFolder } from 'test/helpers/folder';
import { readMeter } from 'test/helpers/meter';
import { type Color, Preview } from 'test/helpers/preview';
import { toneLevel } from 'test/helpers/sound-server';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { afterAll, beforeAll, expect, test } from 'vitest';

const folder = makeFolder();
const picture = join(folder, 'picture.png');
const video = join(folder, 'video.mkv');
const pitch = 1000;
const red: Color = [255, 0, 0];
const blue: Color = [0, 0, 255];
const patiently = { timeout: 20_000 };

let display: PrivateDisplay;
let studio: RunningStudio;
let preview: Preview;
let page: Page;
let scenes: RowList;
let sources: RowList;

const ffmpeg = (input: string, ...args: string[]) =>
  promisify(execFile)('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', input, ...args]);

const read = <T>(service: string, member: string) =>
  studio.evaluate<T>('main', `sm.getResource('${service}').${member}`);

const button = (name: string) => page.getByRole('button', { name, exact: true });
const mixerRow = () => page.getByRole('group', { name: 'video.mkv' });

const lists = (list: RowList, titles: string[]) =>
  expect.poll(() => list.readTitles(), patiently).toEqual(titles);

async function start(options?: { folder: string; args: string[] }) {
  studio = new RunningStudio({ environment: display.environment, ...options });
  preview = await Preview.find(studio);
  ({ page } = preview);
  scenes = new RowList(studio, page, 'Scenes');
  sources = new RowList(studio, page, 'Sources');
}

async function enterName(title: string, name: string) {
  const dialog = await studio.page('child');
  await dialog.getByText(title, { exact: true }).waitFor();
  await dialog.locator('input').fill(name);
  await dialog.keyboard.press('Enter');
  await waitFor('the dialog to close', () =>
    read('WindowsService', 'state.child.isShown === false'),
  );
}

/** Waits until the screen shows the video's meter lit up to that level, in dB. */
async function meterShows(kind: '2d' | 'gpu', level: number) {
  await page.locator(`canvas[data-meters="${kind}"]`).first().waitFor({ state: 'attached' });
  await mixerRow().scrollIntoViewIfNeeded();
  const readLevel = () => readMeter(studio, mixerRow());
  await expect.poll(async () => Math.abs((await readLevel()) - level), patiently).toBeLessThan(2);
}

beforeAll(async () => {
  const sound = `aevalsrc=0.5*sin(2*PI*${pitch}*t):c=stereo:s=48000`;
  [display] = await Promise.all([
    startDisplay(),
    ffmpeg('color=red:size=400x400', '-frames:v', '1', picture),
    ffmpeg(
      `color=blue:size=640x360:rate=2[out0];${sound}[out1]`,
      '-t',
      '180',
      '-c:a',
      'flac',
      video,
    ),
  ]);
  await start();
});
afterAll(async () => {
  await studio.closeAndRemoveData();
  await display.stop();
});

test('a picture and a video that are dropped on the window become sources', async () => {
  await page.getByRole('note', { name: 'Scene Collections' }).getByRole('button').click();
  await dropFiles(page, [picture, video], preview.toPage(900, 900));
  await answerBox(page, 'import multiple files', 'OK');
  await lists(sources, ['picture.png', 'video.mkv']);
  await preview.shows(200, 200, red);
  await preview.shows(500, 200, blue);
});

test('in the tree they are grouped, reordered, hidden and locked', async () => {
  await sources.row('picture.png').click();
  await sources.row('video.mkv').click({ modifiers: ['Shift'] });
  await expect.poll(() => sources.readTitles({ selected: true }), patiently).toHaveLength(2);
  await page.getByRole('button', { name: 'Add a Group' }).click();
  await enterName('Name Folder', 'Media');
  await lists(sources, ['Media']);
  await page.getByRole('note', { name: 'Folder Expansion' }).getByRole('button').click();
  await sources.clickIcon('Media', 'Open folder');

  await sources.row('video.mkv').click();
  await expect.poll(() => sources.readTitles({ selected: true }), patiently).toEqual(['video.mkv']);
  await sources.drag('video.mkv', 'above', 'picture.png');
  await lists(sources, ['Media', 'video.mkv', 'picture.png']);
  await preview.shows(200, 200, blue);

  await sources.clickIcon('Media', 'Hide/Unhide');
  await preview.shows(200, 200, [0, 0, 0]);
  await sources.clickIcon('video.mkv', 'Hide/Unhide');
  await preview.shows(200, 200, blue);
  await preview.shows(200, 385, [0, 0, 0]);

  await sources.clickIcon('video.mkv', 'Lock/Unlock');
  await sources.row('video.mkv').locator('.icon-lock').waitFor();
  await preview.click(1200, 800);
  await preview.drag([500, 200], [1200, 800]);
  await preview.shows(500, 200, blue);
});

test('the meter follows the fader, and so does the recording', async () => {
  await meterShows('2d', -6);
  await mixerRow().getByRole('slider').focus();
  // React takes fifty changes without a pause for an endless loop.
  for (let step = 0; step < 54; step++) await page.keyboard.press('ArrowLeft', { delay: 20 });
  await expect.poll(() => mixerRow().textContent(), patiently).toContain('-20.2 dB');
  await meterShows('2d', -26);

  await read('VideoSettingsService', 'setSettings({ outputWidth: 640, outputHeight: 360 })');
  await read(
    'SettingsService',
    `setSettingsPatch(${JSON.stringify({ Output: { FilePath: folder } })})`,
  );
  await page.getByText('REC', { exact: true }).click();
  const readStatus = () => read('StreamingService', 'state.recordingStatus');
  await expect.poll(readStatus, patiently).toBe('recording');
  await page.getByText(/00:00:(0[2-9]|[1-5]\d)/).waitFor();
  await page.getByText('REC', { exact: true }).click();
  const recording = await waitFor('the file', () =>
    read<string | undefined>('RecordingModeService', 'views.sortedRecordings[0]?.filename'),
  );
  const level = toneLevel(await readSound(recording), pitch);
  expect(20 * Math.log10(level / 0.5)).toBeCloseTo(-20.2, 0);
});

test('a second scene is added, renamed and removed', async () => {
  await button('Add a new Scene.').click();
  await enterName('Name Scene', 'Break');
  await preview.shows(200, 200, [0, 0, 0]);
  await scenes.row('Break').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Rename' }).click();
  await enterName('Rename Scene', 'Pause');
  await scenes.drag('Pause', 'above', 'Scene');
  await lists(scenes, ['Pause', 'Scene']);
  await scenes.row('Scene').click();
  await preview.shows(200, 200, blue);

  await scenes.clickIcon('Pause', 'Remove Scene.');
  await answerBox(page, 'remove Pause?', 'Cancel');
  expect(await read('ScenesService', 'views.activeScene.name'), 'on air').toBe('Scene');
  await scenes.clickIcon('Pause', 'Remove Scene.');
  await answerBox(page, 'remove Pause?', 'OK');
  await lists(scenes, ['Scene']);
  await scenes.clickIcon('Scene', 'Remove Scene.');
  await answerBox(page, 'remove Scene?', 'OK');
  await answerBox(page, 'There needs to be at least one scene.', 'OK');
});

test('a bar is dragged, and after a restart all is as it was', async () => {
  const readBar = async () => (await page.getByRole('separator').last().boundingBox())!;
  const readTab = () => read('LayoutService', 'views.currentTab');
  const [before, tab] = [await readBar(), await readTab()];
  await page.mouse.move(before.x + 200, before.y + before.height / 2);
  await page.mouse.down();
  await page.mouse.move(before.x + 200, before.y + before.height / 2 - 100, { steps: 4 });
  await page.mouse.up();
  await expect.poll(readTab, patiently).not.toEqual(tab);

  await studio.close();
  await start({ folder: studio.folder, args: ['--enable-unsafe-swiftshader'] });
  await preview.shows(200, 200, blue);
  await preview.shows(200, 385, [0, 0, 0]);
  // Sizes are stored in hundredths of the page.
  expect(Math.abs((await readBar()).y - (before.y - 100))).toBeLessThan(10);
  await lists(scenes, ['Scene']);
  await sources.clickIcon('Media', 'Open folder');
  await lists(sources, ['Media', 'video.mkv', 'picture.png']);
  await sources.row('video.mkv').locator('.icon-lock').waitFor();
  await expect.poll(() => mixerRow().textContent(), patiently).toContain('-20.2 dB');
  expect(
    await page.getByRole('note', { name: /Collections|Folder/ }).count(),
    'dismissed tips',
  ).toBe(0);
});

test('the GPU draws the same meter, and the 2D meter takes over when the GPU is lost', async () => {
  await meterShows('2d', -26);
  await studio.evaluate(
    'main',
    `{
    const { getContext } = HTMLCanvasElement.prototype;
    HTMLCanvasElement.prototype.getContext = function (kind, options) {
      return getContext.call(this, kind, { ...options, failIfMajorPerformanceCaveat: false });
    };
  }`,
  );
  await read('NavigationService', `navigate('PatchNotes')`);
  await mixerRow().waitFor({ state: 'detached' });
  await read('NavigationService', `navigate('Studio')`);
  await meterShows('gpu', -26);
  await mixerRow().getByRole('slider').press('End');
  await meterShows('gpu', -6);

  await studio.evaluate(
    'main',
    `document.querySelector('[data-meters=gpu]').getContext('webgl').getExtension('WEBGL_lose_context').loseContext()`,
  );
  await meterShows('2d', -6);
});

test('a source can go while its fader moves', async () => {
  await mixerRow().getByRole('slider').focus();
  for (let step = 0; step < 4; step++) await page.keyboard.press('ArrowLeft');
  await read(
    'SourcesService',
    `removeSource(sm.getResource('AudioService').views.getSources().find(({ name }) => name === 'video.mkv').sourceId)`,
  );
  await mixerRow().waitFor({ state: 'detached' });
  // Longer than a fader waits between its steps.
  await setTimeout(300);
  expect(studio.log).not.toContain('SetDeflectionCommand');
});
