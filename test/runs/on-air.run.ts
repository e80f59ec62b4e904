import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { expectExampleScene } from 'test/helpers/example-film';
import { showExampleScene } from 'test/helpers/example-scene';
import { makeFolder } from 'test/helpers/folder';
import { Preview } from 'test/helpers/preview';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { RtmpServer } from 'test/stand-ins/rtmp-server';
import { reply, XServer } from 'util/desktop/x-server';
import { afterAll, beforeAll, expect, test } from 'vitest';

const key = 'secret7key';
const videos = makeFolder();
/** A third of the canvas. */
const output = { outputWidth: 640, outputHeight: 360 };

let display: PrivateDisplay;
let desktop: XServer;
let server: RtmpServer;
let studio: RunningStudio;
let removeFiles = () => {};

const read = <T>(service: string, member: string) =>
  studio.evaluate<T>('main', `sm.getResource('${service}').${member}`);

const call = (service: string, method: string, ...args: unknown[]) =>
  read(service, `actions.return.${method}(...${JSON.stringify(args)})`);

async function click(name: string | RegExp) {
  const footer = (await studio.page('main')).getByRole('contentinfo');
  await footer.getByRole('button', { name }).click();
}

/** All that the user does. The last two have hotkeys, and no buttons. */
const controls = {
  goLive: () => click('Go Live'),
  endStream: () => click('End Stream'),
  toggleRecording: () => click(/^(Start|Stop) Recording$/),
  startReplayBuffer: () => click('Start Replay Buffer'),
  saveReplay: () => click('Save Replay'),
  splitFile: () => call('StreamingService', 'splitFile'),
  setMarker: (number: number) => call('MarkersService', 'addMarker', `MARKER_${number}`),
};

const patiently = { timeout: 20_000 };

const reaches = (statuses: Record<string, string>) =>
  expect.poll(() => read('StreamingService', 'state'), patiently).toMatchObject(statuses);

/** Of the recording, by the clock that times the markers. */
const readSeconds = () =>
  read<number>(
    'StreamingService',
    `actions.return.getTimeInState('recording').then(ms => ms / 1000)`,
  );

async function recordsFor(seconds: number) {
  const end = (await readSeconds()) + seconds;
  await waitFor('the recording to go on', async () => (await readSeconds()) > end);
}

const readWarnings = () =>
  read<string[]>(
    'NotificationsService',
    `views.getUnread().filter(n => n.subType === 'DISCONNECTED').map(n => n.message)`,
  );

/** Gives the seconds between which it was set. */
async function setMarker(number: number) {
  const start = await readSeconds();
  await controls.setMarker(number);
  return [start, await readSeconds()];
}

/** Oldest first. */
const readHistory = () =>
  read<string[]>('RecordingModeService', 'views.sortedRecordings.map(r => r.filename).reverse()');

function readMarkers(recording: string) {
  const [, ...lines] = readFileSync(recording.replace('.mp4', '_markers.csv'), 'utf8').split('\n');
  const secondOf = (line: string) => Number(line.slice(5, 7)) * 60 + Number(line.slice(8, 10));
  return lines.map(line => ({ second: secondOf(line), label: line.split(',')[8] }));
}

async function isDisplayAsleep() {
  const saver = await desktop.extension('screen-saver');
  const { state } = await reply<{ state: number }>(done => saver.QueryInfo(desktop.root, done));
  return state === saver.State.On;
}

async function startStudio(folder?: string) {
  studio = new RunningStudio({ environment: display.environment, folder });
  await Preview.find(studio);
}

beforeAll(async () => {
  [display, server] = await Promise.all([startDisplay(), RtmpServer.start()]);
  desktop = await XServer.connect(display.name, console.error);
  await startStudio();
  removeFiles = await showExampleScene(studio);
  await call('VideoSettingsService', 'setSettings', output);
  await call('SettingsService', 'setSettingsPatch', {
    Output: { FilePath: videos, RecFormat: 'mp4', RecRB: true },
    Advanced: { reconnectWaitSec: 1 },
  });
});
afterAll(async () => {
  await studio.closeAndRemoveData();
  desktop.client.close();
  await Promise.all([display.stop(), server.close()]);
  removeFiles();
});

test('going live without a server says what is wrong', async () => {
  await controls.goLive();
  const box = (await studio.page('main')).getByRole('dialog');
  await box.getByText('The stream key is missing.').waitFor();
  await box.getByRole('button', { name: 'OK' }).click();
  await box.waitFor({ state: 'hidden' });
  await reaches({ streamingStatus: 'offline' });
});

test('stream, recording and replay buffer run together, and keep the display awake', async () => {
  const target = { streamType: 'rtmp_custom', server: server.address, key };
  await call('StreamSettingsService', 'setSettings', target);
  await controls.goLive();
  await controls.toggleRecording();
  await controls.startReplayBuffer();
  await reaches({
    streamingStatus: 'live',
    recordingStatus: 'recording',
    replayBufferStatus: 'running',
  });
  desktop.client.SetScreenSaver(1, 0, 0, 1);
  await recordsFor(3);
  expect(await isDisplayAsleep()).toBe(false);
  expect(studio.processes.filter(({ command }) => command.includes(key))).toEqual([]);

  const readSavingTime = () => read('StreamingService', 'state.replayBufferStatusTime');
  const start = await readSavingTime();
  await controls.saveReplay();
  await expect.poll(readSavingTime, patiently).not.toBe(start);
  await reaches({ replayBufferStatus: 'running' });
  const replay = readdirSync(videos).find(name => name.startsWith('Clip'))!;
  expect(await expectExampleScene(join(videos, replay))).toBeGreaterThan(2);
});

test('a lost server leaves the recording running, and gets the stream when it is back', async () => {
  await server.kill();
  await reaches({ streamingStatus: 'reconnecting', recordingStatus: 'recording' });
  await expect.poll(readWarnings).toEqual(['Stream has disconnected, attempting to reconnect.']);
  await server.run();
  await reaches({ streamingStatus: 'live', recordingStatus: 'recording' });
  expect(await readWarnings()).toEqual([]);
});

test('the end of the stream ends all; each file of the recording has its own markers', async () => {
  const firstMark = await setMarker(1);
  await recordsFor(1);
  await controls.splitFile();
  await waitFor('the first file', async () => (await readHistory()).length === 1);
  await recordsFor(1);
  const secondMark = await setMarker(2);
  await controls.endStream();
  await reaches({
    streamingStatus: 'offline',
    recordingStatus: 'offline',
    replayBufferStatus: 'offline',
  });
  await expect.poll(isDisplayAsleep, patiently).toBe(true);
  desktop.client.SetScreenSaver(0, 0, 0, 1);

  await expect.poll(readHistory, patiently).toHaveLength(2);
  await call('MarkersService', 'flush');
  const files = await readHistory();
  const [firstLength] = await Promise.all(files.map(expectExampleScene));
  const [first, second] = files.map(readMarkers);
  expect([...first, ...second].map(({ label }) => label)).toEqual(['"Marker 1"', '"Marker 2"']);
  expect(first[0].second).toBeGreaterThanOrEqual(Math.floor(firstMark[0]));
  expect(first[0].second).toBeLessThanOrEqual(firstMark[1]);
  expect(second[0].second + firstLength).toBeGreaterThan(secondMark[0] - 2);
  expect(second[0].second + firstLength).toBeLessThan(secondMark[1] + 2);

  const streamed = await server.recordings(key);
  expect(streamed).toHaveLength(2);
  await Promise.all(streamed.map(expectExampleScene));
});

test('closing the studio leaves a playable recording, its markers and its history entry', async () => {
  await controls.goLive();
  await controls.toggleRecording();
  await reaches({ streamingStatus: 'live', recordingStatus: 'recording' });
  await recordsFor(2);
  await controls.setMarker(3);
  await studio.close();
  expect(await studio.ended).toBe(0);
  expect(studio.log).not.toContain(key);
  expect(studio.log).not.toContain('[error]');

  await startStudio(studio.folder);
  const [, , last] = await readHistory();
  expect(await expectExampleScene(last)).toBeGreaterThan(1.5);
  expect(readMarkers(last)).toMatchObject([{ label: '"Marker 3"' }]);
});
