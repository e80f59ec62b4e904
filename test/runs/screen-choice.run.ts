/** A screen that the user has chosen at a Wayland desktop, whose pictures come by PipeWire. */
import { execFile } from 'node:child_process';
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import {
  createCanvasContext,
  endEngine,
  engineProcess,
  signalled,
  signals,
  startEngine,
} from 'test/helpers/engine';
import { makeFolder } from 'test/helpers/folder';
import { PlayedScreens } from 'test/stand-ins/played-screens';
import { PlayedPortal } from 'test/stand-ins/portal';
import { sleep } from 'util/time';
import { Global, InputFactory, NodeObs } from 'velmora';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';

const canvas = { width: 320, height: 180, frameRate: 30 };
const run = promisify(execFile);

const folder = makeFolder();
let display: PrivateDisplay;
let portal: PlayedPortal;
let screens: PlayedScreens;
let firstNode: number;
let secondNode: number;

beforeAll(async () => {
  [display, portal] = await Promise.all([startDisplay(), PlayedPortal.start()]);
  screens = await PlayedScreens.start(portal.environment);
  const environment = {
    ...portal.environment,
    ...screens.environment,
    WAYLAND_DISPLAY: 'wayland-0',
    DISPLAY: display.name,
  };
  for (const [name, value] of Object.entries(environment)) vi.stubEnv(name, value);
  // A film has one viewer only, as a desktop's cast is good for one engine.
  [firstNode, secondNode] = [await screens.add(0xff0000), await screens.add(0x00ff00)];
  portal.screen = 1;
  startEngine(folder);
  NodeObs.OBS_service_setVideoInfo(createCanvasContext(canvas), 'horizontal');
});

afterAll(async () => {
  await portal.stop();
  await screens.stop();
  await display.stop();
  vi.unstubAllEnvs();
});

/** The average of a picture near its end. */
async function recordColour() {
  signals.length = 0;
  NodeObs.OBS_service_startRecording();
  await signalled('recording', 'start');
  await sleep(1500);
  NodeObs.OBS_service_stopRecording();
  await signalled('recording', 'wrote');
  const input = ['-v', 'error', '-sseof', '-0.3', '-i', NodeObs.OBS_service_getLastRecording()];
  const output = ['-vf', 'scale=1:1,format=rgb24', '-f', 'rawvideo', '-'];
  const { stdout } = await run('ffmpeg', [...input, ...output], { encoding: 'buffer' });
  return [...stdout.subarray(0, 3)].map(value => Math.round(value / 255));
}

/** Where the pictures of the engine with that process id lie. */
const pictureFolders = (engine: number) =>
  readdirSync('/dev/shm').filter(name => name.startsWith(`tarvo-pictures-${engine}-`));

/** Until then a recording is black. */
const firstPicture = () =>
  vi.waitFor(() => {
    const files = pictureFolders(engineProcess()).flatMap(name =>
      readdirSync(join('/dev/shm', name), { recursive: true, encoding: 'utf8' }),
    );
    expect(files.join()).toMatch(/\d\/\d/);
  }, 20_000);

test('a chosen screen is recorded, and by the next engine too without a question', async () => {
  const chosenOnX = { capture_source_list: 'monitor:0' };
  const untouched = InputFactory.create('screen_capture', 'of X', chosenOnX);
  const screen = InputFactory.create('screen_capture', 'screen');
  Global.setOutputSource(0, screen);
  portal.nodeOf = () => firstNode;
  screen.update({ capture_source_list: await screen.chooseScreen() });
  await firstPicture();
  expect(await recordColour()).toEqual([1, 0, 0]);

  const engine = engineProcess();
  const [pictures] = pictureFolders(engine);
  expect(statSync(join('/dev/shm', pictures)).mode & 0o777).toBe(0o700);
  portal.nodeOf = () => secondNode;
  process.kill(engine, 'SIGKILL');
  await firstPicture();
  expect(await recordColour()).toEqual([0, 1, 0]);
  expect(portal.questions).toBe(1);
  expect(untouched.settings).toMatchObject(chosenOnX);
  const next = engineProcess();
  await endEngine();
  expect([pictureFolders(engine), pictureFolders(next)]).toEqual([[], []]);
});
