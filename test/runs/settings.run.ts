import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { openAdvancedAudio } from 'test/helpers/advanced-audio';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { inspectFilm, readSound } from 'test/helpers/film';
import { makeFolder } from 'test/helpers/folder';
import { bindKey } from 'test/helpers/hotkeys-page';
import { sendInput } from 'test/helpers/keyboard';
import { Preview } from 'test/helpers/preview';
import { chooseOption, openSettings, showCategory } from 'test/helpers/settings';
import { SoundServer, toneLevel } from 'test/helpers/sound-server';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { RtmpServer } from 'test/stand-ins/rtmp-server';
import { afterAll, beforeAll, expect, test } from 'vitest';

const secrets = { key: 'secret7key', password: 'hidden9word' };
const tones = { desktop: 1000, microphone: 400 };
const videos = makeFolder();
const patiently = { timeout: 20_000 };

let display: PrivateDisplay;
let sound: SoundServer;
let server: RtmpServer;
let studio: RunningStudio;
let page: Page;

const read = <T>(service: string, member: string) =>
  studio.evaluate<T>('main', `sm.getResource('${service}').${member}`);

const reaches = (statuses: Record<string, string>) =>
  expect.poll(() => read('StreamingService', 'state'), patiently).toMatchObject(statuses);

const getField = (label: string) => page.getByLabel(label, { exact: true });

async function type(label: string, text: string) {
  await getField(label).selectText();
  await getField(label).pressSequentially(text);
}

async function setPressed(button: Locator, pressed: boolean) {
  const isPressed = async () => (await button.getAttribute('aria-pressed')) === 'true';
  if ((await isPressed()) !== pressed) await button.click();
  await expect.poll(isPressed, patiently).toBe(pressed);
}

async function clickInFooter(name: string) {
  await (await studio.page('main')).getByRole('contentinfo').getByRole('button', { name }).click();
}

async function startRecordingByKey() {
  await sendInput(display, 'key F9');
  await reaches({ recordingStatus: 'recording' });
}

/** When it is three seconds long. Gives its file. */
async function finishRecording() {
  const since = Date.parse(await read('StreamingService', 'state.recordingStatusTime'));
  await waitFor('the recording to go on', () => Date.now() - since > 3000);
  await clickInFooter('Stop Recording');
  await reaches({ recordingStatus: 'offline' });
  return join(videos, readdirSync(videos).sort().at(-1)!);
}

/** The names of the tones on each of the first two tracks. */
const findTones = (path: string) =>
  Promise.all(
    [0, 1].map(async track => {
      const samples = await readSound(path, track);
      return Object.entries(tones).flatMap(([name, pitch]) =>
        toneLevel(samples, pitch) > 0.02 ? name : [],
      );
    }),
  );

async function startStudio(folder?: string) {
  const environment = { ...display.environment, ...sound.environment };
  studio = new RunningStudio({ environment, folder });
  await Preview.find(studio);
}

beforeAll(async () => {
  [display, sound, server] = await Promise.all([
    startDisplay(),
    SoundServer.start(),
    RtmpServer.start(),
  ]);
  sound.playTone('speakers', tones.desktop);
  sound.playTone('room', tones.microphone);
  await startStudio();
  await read('StreamSettingsService', 'setSettings({ warnNoVideoSources: false })');
});
afterAll(async () => {
  await studio.closeAndRemoveData();
  await Promise.all([display.stop(), sound.stop(), server.close()]);
});

test('the user sets canvas, server, encoder and a key; the search finds names and no secret', async () => {
  page = await openSettings(studio, 'Video');
  await chooseOption(page, 'Base (Canvas) Resolution', '1280x720');
  await chooseOption(page, 'Output (Scaled) Resolution', '1280x720');
  await chooseOption(page, 'Common FPS Values', '60');

  await showCategory(page, 'Output');
  await chooseOption(page, 'Output Mode', 'Advanced');
  await showCategory(page, 'Stream');
  await chooseOption(page, 'Stream Type', 'Custom Streaming Server');
  await type('URL', server.address);
  await type('Stream key', secrets.key);
  await getField('Use authentication').click();
  await type('Password', secrets.password);
  await getField('Use authentication').click();

  const search = page.getByRole('textbox', { name: 'Search' });
  await search.fill(secrets.key);
  await page.getByText('No elements found').waitFor();
  await search.fill('keyframe');
  await page.getByRole('main', { name: 'Output' }).waitFor();
  await type('Bitrate', '6000');
  await page.getByRole('tab', { name: 'Recording' }).click();
  await type('Recording Path', videos);
  await setPressed(page.getByRole('button', { name: '2', exact: true }), true);
  await search.clear();

  await showCategory(page, 'Hotkeys');
  await bindKey(page, 'Start Recording', 'F9');
  await showCategory(page, 'Advanced');
  await chooseOption(page, 'Audio Monitoring Device', 'Headphones');
  await page.getByRole('button', { name: 'Done' }).click();
});

test('each tone is recorded on its own track; rows are locked while outputs run', async () => {
  await openAdvancedAudio(studio);
  for (const [source, track] of [
    ['Rirevur Audio', 'Track 2'],
    ['Mic/Aux', 'Track 1'],
  ]) {
    const row = page.getByRole('region', { name: source });
    const tracks = row.getByRole('group', { name: 'Rec. Tracks' });
    await setPressed(tracks.getByRole('button', { name: track }), false);
  }

  await openSettings(studio, 'Output');
  await startRecordingByKey();
  await clickInFooter('Go Live');
  await reaches({ streamingStatus: 'live' });
  await expect.poll(() => getField('Bitrate').isDisabled(), patiently).toBe(true);
  await showCategory(page, 'Stream');
  await page.getByText("You can not change these settings when you're live").waitFor();
  await showCategory(page, 'Output');
  await page.getByRole('tab', { name: 'Recording' }).click();
  expect(await getField('Recording Path').isDisabled()).toBe(true);
  const recording = await finishRecording();
  await expect.poll(() => getField('Recording Path').isDisabled(), patiently).toBe(false);
  await clickInFooter('End Stream');
  await reaches({ streamingStatus: 'offline' });

  expect(await findTones(recording)).toEqual([['desktop'], ['microphone']]);
  const [streamed] = await server.recordings(secrets.key);
  for (const path of [recording, streamed]) {
    expect(await inspectFilm(path), path).toMatchObject({ size: [1280, 720], rate: 60 });
  }
});

test('"Test Audio" is heard on the chosen device, and ends when a recording starts', async () => {
  const headphones = sound.listen('headphones');
  await openAdvancedAudio(studio);
  await page.getByRole('button', { name: 'Mic/Aux', exact: true }).click();
  await page.getByRole('button', { name: 'Test Audio' }).click();
  await expect.poll(() => headphones.level(tones.microphone), patiently).toBeGreaterThan(0.1);
  await startRecordingByKey();
  expect(await findTones(await finishRecording())).toEqual([['desktop'], ['microphone']]);
  await page.getByRole('button', { name: 'Test Audio' }).click();
  await expect.poll(() => headphones.level(tones.microphone), patiently).toBeGreaterThan(0.1);
});

test('after a restart, also in the middle of that test, all stands as it was set', async () => {
  await studio.close();
  await startStudio(studio.folder);
  await startRecordingByKey();
  page = await openSettings(studio, 'Output');
  expect(await getField('Bitrate').inputValue()).toBe('6000');
  await showCategory(page, 'Stream');
  expect(await getField('URL').inputValue()).toBe(server.address);
  expect(await getField('Stream key').inputValue()).toBe(secrets.key);
  await showCategory(page, 'Advanced');
  await page.getByRole('main').getByTitle('Headphones').waitFor();

  const recording = await finishRecording();
  expect(readdirSync(videos)).toHaveLength(3);
  expect(await inspectFilm(recording)).toMatchObject({ size: [1280, 720], rate: 60 });
  expect(await findTones(recording)).toEqual([['desktop'], ['microphone']]);
  for (const text of [...Object.values(secrets), '[error]']) expect(studio.log).not.toContain(text);
});
