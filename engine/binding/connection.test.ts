import { spawn } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { eventually } from 'test/helpers/eventually';
import { isRunning } from 'test/helpers/processes';
import { sleep } from 'util/time';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  Global,
  InputFactory,
  IPC,
  NodeObs,
  type OutputSignalInfo,
  SceneFactory,
  TransitionFactory,
} from '.';
import threadSource from './engine-thread.js?raw';

const standIn = join(import.meta.dirname, 'engine.fixture.mjs');

interface Told {
  pid?: number;
  secret?: string;
  /** What it has started. */
  command?: number;
  closed?: number;
}

let folder = '';

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'engine-connection-'));
  vi.stubEnv('TARVO_ENGINE_ENTRY', standIn);
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

afterEach(async () => {
  IPC.disconnect();
  // Those that were killed can't say so.
  await eventually(() => {
    const closed = told<Told>().map(message => message.closed);
    const open = told<Told>().flatMap(({ pid }) => (pid && !closed.includes(pid) ? [pid] : []));
    expect(open.filter(isAlive)).toEqual([]);
  });
  rmSync(folder, { recursive: true });
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

function told<T>(): T[] {
  const file = join(folder, 'told.jsonl');
  if (!existsSync(file)) return [];
  return readFileSync(file, 'utf8')
    .split('\n')
    .filter(Boolean)
    .map(line => JSON.parse(line));
}

const batches = () => told<{ op: string }[] | Told>().filter(message => Array.isArray(message));

function isAlive(pid: number) {
  try {
    process.kill(pid, 0);
    return true;
  } catch {
    return false;
  }
}

function start() {
  IPC.host('tarvo-test');
  return NodeObs.OBS_API_initAPI('en-US', folder, '0.1.0', '');
}

test('the start answers at once, and the engine gets the model and then one batch a turn', async () => {
  const scene = SceneFactory.create('made before');
  expect(start()).toBe(0);
  expect(NodeObs.previewAddress!.port).toBeGreaterThan(0);
  expect(NodeObs.OBS_settings_getInputAudioDevices().map(({ id }) => id)).toEqual([
    'default',
    'usb',
  ]);
  await eventually(() => expect(batches()).toHaveLength(1));
  expect(batches()[0]).toContainEqual(
    expect.objectContaining({ op: 'put-source', handle: scene.sceneInput.handle }),
  );

  const picture = InputFactory.create('image_source', 'picture');
  const item = scene.add(picture);
  item.position = { x: 1, y: 2 };
  item.position = { x: 3, y: 4 };
  picture.play();
  picture.muted = true;
  await eventually(() => expect(batches()).toHaveLength(2));
  expect(batches()[1]).toMatchObject([
    { op: 'put-source', handle: picture.handle, state: { muted: false } },
    { op: 'put-source', state: { kind: 'scene', items: [{ source: picture.handle, x: 3, y: 4 }] } },
    { op: 'act', handle: picture.handle, act: { action: 'play' } },
    { op: 'put-source', handle: picture.handle, state: { muted: true } },
  ]);
  await eventually(() => expect(picture).toMatchObject({ width: 64, height: 48 }));

  picture.release();
  scene.release();
  IPC.disconnect();
  await eventually(() => expect(told<Told>().at(-1)!.closed).toBeGreaterThan(0));
  expect(batches().flat()).toContainEqual({ op: 'drop-source', handle: picture.handle });
});

test('when the engine process dies, running outputs stop and the next one gets the whole model', async () => {
  const signals: OutputSignalInfo[] = [];
  NodeObs.OBS_service_connectOutputSignals(signal => signals.push(signal));
  const stops: string[] = [];
  NodeObs.RegisterTransitionCallback(reports => stops.push(...reports.map(({ id }) => id)));
  start();
  const first = NodeObs.previewAddress!;
  const scene = SceneFactory.create('survivor');
  const fade = TransitionFactory.create('fade_transition', 'fade');
  Global.setOutputSource(0, fade);

  NodeObs.OBS_service_stopRecording();
  NodeObs.OBS_service_stopStreaming(true);
  NodeObs.OBS_service_startRecording();
  await eventually(() => expect(signals.map(it => it.signal)).toEqual(['start']));

  const { pid, command } = told<Told>()[0];
  process.kill(pid!, 'SIGKILL');
  await eventually(() => expect(signals).toHaveLength(2));
  expect(isRunning(command!)).toBe(false);
  expect(signals[1]).toMatchObject({ type: 'recording', signal: 'stop', code: -4 });
  expect(signals[1].error).not.toBe('');

  // Nobody is there to carry this out, and still it has to end.
  fade.startTowards(scene, 0);
  NodeObs.OBS_service_startStreaming();
  await eventually(() => expect(stops).toEqual(['fade']));
  expect(signals[2]).toMatchObject({ type: 'streaming', signal: 'stop', code: -4 });

  await eventually(() => expect(NodeObs.previewAddress).not.toBeNull());
  expect(NodeObs.previewAddress!.secret).not.toBe(first.secret);
  await eventually(() =>
    expect(batches().at(-1)).toEqual(
      expect.arrayContaining([
        expect.objectContaining({ op: 'put-source', handle: scene.sceneInput.handle }),
        expect.objectContaining({
          op: 'put-global',
          state: expect.objectContaining({ channels: [fade.handle, null, null, null, null, null] }),
        }),
      ]),
    ),
  );
  NodeObs.OBS_service_removeCallback();
  NodeObs.RemoveTransitionCallback();
});

test('an engine that hangs is replaced, and the start that waits for it fails', async () => {
  const signals: OutputSignalInfo[] = [];
  NodeObs.OBS_service_connectOutputSignals(signal => signals.push(signal));
  const startTimer = vi.spyOn(globalThis, 'setInterval');
  start();
  const [[tick]] = startTimer.mock.calls;
  const look = (times: number) => Array.from({ length: times }, () => tick());
  const { pid } = told<Told>()[0];

  // Whatever it says is a sign of life.
  for (const order of ['OBS_service_startRecording', 'OBS_service_stopRecording'] as const) {
    look(6);
    const before = signals.length;
    NodeObs[order]();
    await eventually(() => expect(signals).toHaveLength(before + 1));
  }
  expect(signals.splice(0).map(({ code }) => code)).toEqual([0, 0]);

  process.kill(pid!, 'SIGSTOP');
  NodeObs.OBS_service_startStreaming();
  look(10);
  await eventually(() => expect(signals).toMatchObject([{ signal: 'stop', code: -4 }]));
  await eventually(() => expect(NodeObs.previewAddress).not.toBeNull());
  expect(isAlive(pid!)).toBe(false);
  NodeObs.OBS_service_removeCallback();
});

test('an engine that ran for long and then cannot start is not started without end', async () => {
  start();
  const now = performance.now.bind(performance);
  vi.spyOn(performance, 'now').mockImplementation(() => now() + 3_600_000);
  writeFileSync(join(folder, 'refuse'), '');
  process.kill(told<Told>()[0].pid!, 'SIGKILL');
  const starts = () => told<Told>().filter(({ pid }) => pid).length;
  await eventually(() => expect(starts()).toBe(2));
  await sleep(600);
  expect(starts()).toBe(2);
});

test('a start that fails is a number, and all calls go on working', () => {
  writeFileSync(join(folder, 'refuse'), '');
  IPC.host('tarvo-test');
  expect(NodeObs.OBS_API_initAPI('en-US', join(folder, 'refuse'), '0.1.0', '')).toBe(-1);
  expect(start()).toBe(-2);

  writeFileSync(join(folder, 'ends.mjs'), 'process.exit(3)');
  vi.stubEnv('TARVO_ENGINE_ENTRY', join(folder, 'ends.mjs'));
  expect(start()).toBe(-1);

  NodeObs.InitShutdownSequence();
  InputFactory.create('image_source', 'late').release();
  Global.setOutputSource(0, null);
  IPC.disconnect();
  IPC.disconnect();
  NodeObs.OBS_service_stopRecording();
});

test.each(['SIGKILL', 'SIGTERM'] as const)(
  'a worker that ends by %s closes the channel',
  async how => {
    const program = `
    const { Worker, MessageChannel } = require('node:worker_threads');
    const { port1, port2 } = new MessageChannel();
    const workerData = { port: port2, entry: ${JSON.stringify(standIn)}, arrivals: new SharedArrayBuffer(4) };
    new Worker(${JSON.stringify(threadSource)}, { eval: true, workerData, transferList: [port2] });
    port1.on('message', () => {});
    port1.postMessage({ order: 'send', message: { userDataFolder: ${JSON.stringify(folder)} } });`;
    const worker = spawn(process.execPath, ['-e', program], { stdio: 'inherit' });
    await eventually(() => expect(told<Told>()).toHaveLength(1));
    worker.kill(how);
    await eventually(() => expect(told<Told>()[1]?.closed).toBe(told<Told>()[0].pid));
  },
);
