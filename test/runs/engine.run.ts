import { execFile, execFileSync } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { promisify } from 'node:util';
import { createCanvas } from '@napi-rs/canvas';
import {
  createCanvasContext,
  engineProcess,
  setValue,
  signalled,
  signals,
  startEngine,
} from 'test/helpers/engine';
import { eventually } from 'test/helpers/eventually';
import { inspectFilm, readPicture } from 'test/helpers/film';
import { makeFolder } from 'test/helpers/folder';
import { RtmpServer } from 'test/stand-ins/rtmp-server';
import { sleep } from 'util/time';
import {
  Global,
  InputFactory,
  IPC,
  NodeObs,
  SceneFactory,
  type SceneItem,
  type Settings,
} from 'velmora';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';

const run = promisify(execFile);

const canvas = { width: 640, height: 360, frameRate: 30 };
const seconds = 4;

const white = { r: 255, g: 255, b: 255 };
const blue = { r: 32, g: 64, b: 160 };
const green = { r: 0, g: 160, b: 80 };
const red = { r: 220, g: 30, b: 30 };
const halfRed = { r: 126, g: 47, b: 95 };

const packed = ({ r, g, b }: typeof white) => r + g * 256 + b * 65536 + 255 * 16777216;

const folder = makeFolder();
let server: RtmpServer;

const file = (name: string) => join(folder, name);

function drawPicture(path: string, color: string) {
  const picture = createCanvas(100, 100);
  const context = picture.getContext('2d');
  context.fillStyle = color;
  context.fillRect(0, 0, 100, 100);
  writeFileSync(path, picture.toBuffer('image/png'));
}

beforeAll(async () => {
  server = await RtmpServer.start();
  startEngine(folder);
});

afterAll(async () => {
  IPC.disconnect();
  await server?.close();
  vi.unstubAllEnvs();
});

/** Full colour, half transparent picture, text, film, and a cropped, turned picture. */
function buildScene() {
  const scene = SceneFactory.create('scene');
  const add = (type: string, name: string, settings: Settings, place: Partial<SceneItem> = {}) =>
    Object.assign(scene.add(InputFactory.create(type, name, settings)), place);

  add('color_source', 'colour', { color: packed(blue), ...canvas });
  drawPicture(file('alpha.png'), 'rgba(220, 30, 30, 0.5)');
  add('image_source', 'alpha', { file: file('alpha.png') }, { position: { x: 20, y: 20 } });
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-f', 'lavfi', '-i', 'color=0x00A050:s=160x120:r=30:d=3'],
    ...[
      '-f',
      'lavfi',
      '-i',
      'sine=440:d=3',
      '-c:v',
      'libx264',
      '-pix_fmt',
      'yuv420p',
      file('film.mp4'),
    ],
  ]);
  const film = { local_file: file('film.mp4'), looping: true };
  add('ffmpeg_source', 'film', film, { position: { x: 200, y: 20 } });
  const text = { text: '██', font: { face: 'DejaVu Sans', size: 80, flags: 0 } };
  add('text_gdiplus', 'text', text, { position: { x: 20, y: 200 } });
  drawPicture(file('turned.png'), 'rgb(220, 30, 30)');
  // Its left half, turned to the right by a quarter: it hangs to the left of its position.
  add(
    'image_source',
    'turned',
    { file: file('turned.png') },
    {
      position: { x: 560, y: 200 },
      crop: { top: 0, right: 50, bottom: 0, left: 0 },
      rotation: 90,
    },
  );
  Global.setOutputSource(0, scene.sceneInput);
}

const expectedColors = [
  { what: 'the colour', x: 600, y: 40, color: blue },
  { what: 'the picture with alpha', x: 70, y: 70, color: halfRed },
  { what: 'the film', x: 280, y: 80, color: green },
  { what: 'the text', x: 60, y: 250, color: white },
  { what: 'the turned picture', x: 500, y: 220, color: red },
  { what: 'nothing where it was cropped', x: 500, y: 270, color: blue },
];

/** The colours that differ from what the scene should show, at that second of the file. */
async function findWrongColors(path: string, second: number) {
  const colorAt = await readPicture(path, second);
  return expectedColors.flatMap(({ what, x, y, color }) => {
    const [r, g, b] = colorAt(x, y);
    const distance = Math.max(Math.abs(r - color.r), Math.abs(g - color.g), Math.abs(b - color.b));
    return distance > 12 ? [`${what}: ${r}, ${g}, ${b}`] : [];
  });
}

test('one scene is recorded, streamed and kept as a replay at the same time', async () => {
  const context = createCanvasContext(canvas);
  const { width, height, frameRate } = canvas;
  buildScene();

  setValue('Output', 'FilePath', folder);
  setValue('Output', 'RecFormat', 'mkv');
  setValue('Output', 'RecRB', true);
  setValue('Output', 'RecRBTime', 30);
  setValue('Stream', 'server', server.address);
  setValue('Stream', 'key', 'show');
  NodeObs.OBS_service_setVideoInfo(context, 'horizontal');

  const startTime = performance.now();
  NodeObs.OBS_service_startStreaming();
  await signalled('streaming', 'start');
  NodeObs.OBS_service_startRecording();
  NodeObs.OBS_service_startReplayBuffer();
  await signalled('recording', 'start');
  await signalled('replay-buffer', 'start');
  await sleep(seconds * 1000);
  NodeObs.OBS_service_processReplayBufferHotkey();
  await signalled('replay-buffer', 'wrote');
  NodeObs.OBS_service_stopRecording();
  await signalled('recording', 'wrote');
  NodeObs.OBS_service_stopReplayBuffer(false);
  NodeObs.OBS_service_stopStreaming(false);
  await signalled('streaming', 'stop');
  await signalled('replay-buffer', 'stop');
  const duration = (performance.now() - startTime) / 1000;
  expect(signals.filter(({ code }) => code !== 0)).toEqual([]);

  const [streamed] = await server.recordings('show');
  const results = {
    streamed,
    recorded: NodeObs.OBS_service_getLastRecording(),
    replay: NodeObs.OBS_service_getLastReplay(),
  };
  for (const [name, path] of Object.entries(results)) {
    const found = await inspectFilm(path);
    expect(found, name).toMatchObject({ codecs: ['h264', 'aac'], size: [width, height] });
    expect(found.length, `length of ${name}`).toBeGreaterThan(seconds - 0.5);
    expect(found.length, `length of ${name}`).toBeLessThan(duration + 1);
    const missing = Math.abs(found.frames - found.length * frameRate);
    // A busy machine loses frames, but none that the engine doesn't own up to.
    const counted = Global.laggedFrames + context.skippedFrames;
    expect(missing, `frames of ${name}`).toBeLessThan(frameRate + counted);
    // On a busy machine the film takes a while to begin.
    expect(await findWrongColors(path, found.length - 1), name).toEqual([]);
  }
  expect(readdirSync(folder).filter(name => name.endsWith('.mkv'))).toHaveLength(2);
});

/** Compares a point of the newest whole picture in the camera's test device, read as BT.601. */
function expectOnCamera(device: string, x: number, y: number, color: typeof white) {
  const { width, height } = canvas;
  const bytes = readFileSync(device);
  const frameLength = 'FRAME\n'.length + width * height * 1.5;
  const first = bytes.indexOf('FRAME\n');
  const frames = Math.floor((bytes.length - first) / frameLength);
  expect(frames).toBeGreaterThan(0);
  const picture = bytes.subarray(first + (frames - 1) * frameLength + 'FRAME\n'.length);
  const brightness = 16 + 0.257 * color.r + 0.504 * color.g + 0.098 * color.b;
  expect(Math.abs(picture[y * width + x] - brightness)).toBeLessThan(4);
}

test('the virtual camera shows the program or one source, and tells when its device fails', async () => {
  const device = file('camera.y4m');
  writeFileSync(device, '');
  vi.stubEnv('TARVO_ENGINE_TEST_CAMERA', device);
  const shows = (x: number, y: number, color: typeof white) =>
    eventually(() => expectOnCamera(device, x, y, color));

  NodeObs.OBS_service_startVirtualCam();
  await shows(280, 80, green);
  await shows(600, 40, blue);
  NodeObs.OBS_service_updateVirtualCam('2', 'film');
  await shows(320, 340, green);
  await shows(20, 180, { r: 0, g: 0, b: 0 });

  NodeObs.OBS_service_stopVirtualCam();
  await signalled('virtual-camera', 'stop');
  signals.length = 0;
  rmSync(device);
  mkdirSync(device);
  NodeObs.OBS_service_startVirtualCam();
  const failure = await signalled('virtual-camera', 'stop');
  expect(failure).toMatchObject({ code: -4, error: expect.stringContaining('camera.y4m') });
});

test('a small picture overtakes a huge one, and what decoding took is given back', async () => {
  const megabytes = () =>
    Number(/VmRSS:\s*(\d+)/.exec(readFileSync(`/proc/${engineProcess()}/status`, 'utf8'))![1]) /
    1000;
  const before = megabytes();
  const hugeMegabytes = (9000 * 6000 * 4) / 1e6;
  await run('ffmpeg', [
    ...'-v error -f lavfi -i color=s=9000x6000 -frames:v 1'.split(' '),
    file('huge.png'),
  ]);
  const scene = SceneFactory.create('pictures');
  const [huge, small] = ['huge', 'small'].map(name =>
    InputFactory.create('image_source', name, {}),
  );
  for (const input of [huge, small]) scene.add(input);
  Global.addToBackstage(scene.sceneInput);
  // Once they are shown, sizes are known only by decoding.
  await setImmediate();
  huge.update({ file: file('huge.png') });
  small.update({ file: file('alpha.png') });
  await eventually(() => expect(small.width).toBe(100));
  expect(huge.width).toBe(0);
  await vi.waitFor(() => expect(huge.width).toBe(9000), 40_000);
  await eventually(() => expect(megabytes() - before).toBeLessThan(hugeMegabytes * 1.6));
  Global.removeFromBackstage(scene.sceneInput);
});

test('a recording that the death of the engine cuts off is announced with its length', async () => {
  signals.length = 0;
  setValue('Output', 'RecFormat', 'mp4');
  NodeObs.OBS_service_startRecording();
  await signalled('recording', 'start');
  const isWritten = (name: string) =>
    name.startsWith('2') && name.endsWith('.mp4') && statSync(file(name)).size > 20_000;
  await eventually(() => expect(readdirSync(folder).some(isWritten)).toBe(true));
  process.kill(engineProcess(), 'SIGKILL');

  const { durationMs } = await signalled('recording', 'wrote');
  expect(signals.map(({ signal, code }) => `${signal} ${code}`).slice(2)).toEqual([
    'stop -4',
    'wrote 0',
  ]);
  const { length } = await inspectFilm(NodeObs.OBS_service_getLastRecording());
  expect(durationMs! / 1000).toBeCloseTo(length, 2);

  // One that has only a name yet leaves nothing.
  await eventually(() => expect(NodeObs.previewAddress).not.toBeNull());
  const before = readdirSync(folder);
  const added = () => readdirSync(folder).filter(name => !before.includes(name));
  NodeObs.OBS_service_startRecording();
  await eventually(() => expect(added()).toEqual([expect.stringMatching(/^2.*mp4$/)]));
  process.kill(engineProcess(), 'SIGKILL');
  await eventually(() => expect(added()).toEqual([]));
});
