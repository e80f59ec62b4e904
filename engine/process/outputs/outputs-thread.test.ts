import { fork } from 'node:child_process';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Worker } from 'node:worker_threads';
import type { ComposedPicture, SoundConsumer } from 'engine/process/parts';
import type { Report } from 'engine/protocol';
import { build } from 'vite';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { OutputsThread } from './index';
import { recordingTo } from './requests.fixture';
import { holdsASecond, inspect, missingPictures, TestSignal, testCanvas } from './signal.fixture';

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'outputs-thread-'));
  await build({
    configFile: false,
    logLevel: 'error',
    resolve: { tsconfigPaths: true },
    build: {
      outDir: folder,
      ssr: true,
      rolldownOptions: {
        input: ['outputs-thread.ts', 'recorder.fixture.ts'].map(file =>
          path.join(import.meta.dirname, file),
        ),
        output: { entryFileNames: '[name].mjs' },
      },
    },
    ssr: { noExternal: true },
  });
});
afterAll(() => rm(folder, { recursive: true, force: true }));

/** As the compositor hands it over. */
function share(picture: ComposedPicture): ComposedPicture {
  const i420 = new Uint8Array(new SharedArrayBuffer(picture.i420.length));
  i420.set(picture.i420);
  return { ...picture, i420, readers: new Int32Array(new SharedArrayBuffer(4)) };
}

test('pictures and sound reach the thread of the outputs whole and at their time', async () => {
  const consumers = new Set<SoundConsumer>();
  const sound = {
    listen: (consumer: SoundConsumer) => {
      consumers.add(consumer);
      return () => consumers.delete(consumer);
    },
  };
  const reports: Report[] = [];
  const file = pathToFileURL(path.join(folder, 'outputs-thread.mjs'));
  const outputs = new OutputsThread(file, report => reports.push(report), sound);
  const until = (signal: string) =>
    vi.waitUntil(
      () => reports.find(report => report.report === 'output' && report.info.signal === signal),
      { timeout: 15_000 },
    );
  let unread: ComposedPicture[] = [];
  const drawOverRead = () => {
    unread = unread.filter(({ i420, readers }) => {
      const isRead = Atomics.load(readers, 0) === 0;
      if (isRead) i420.fill(0);
      return !isRead;
    });
  };
  const drawing = setInterval(drawOverRead, 1);
  // More than the system takes for a command at once.
  const canvas = { ...testCanvas, width: 640, height: 360 };
  let missesFirst: boolean | null = null;
  const player = new TestSignal([canvas], {
    wants: contextId => outputs.wants(contextId, 'program'),
    onPicture: picture => {
      missesFirst ??= outputs.misses(canvas.contextId);
      const shared = share(picture);
      outputs.onPicture(shared);
      unread.push(shared);
    },
    // The stream's own is silent here.
    onSound: ({ time, tracks }) => {
      for (const consumer of consumers)
        consumer({ time, tracks: new Map(), recordingTracks: tracks });
    },
  });

  outputs.apply({ op: 'start-output', start: recordingTo(folder) });
  await until('start');
  // None was missing while the encoder was loading.
  expect([missesFirst, outputs.misses(canvas.contextId)]).toEqual([false, true]);
  await vi.waitUntil(() => (outputs.figures().encodedFrames.get(1) ?? 0) > 75, 30_000);
  outputs.apply({ op: 'stop-output', output: 'recording', force: false });
  const wrote = await until('wrote');
  expect(consumers.size).toBe(0);
  const { skippedFrames } = outputs.figures();
  await outputs.end();
  player.close();
  clearInterval(drawing);
  drawOverRead();
  expect(unread).toEqual([]);

  const media = await inspect((wrote as { file: string }).file);
  expect(missingPictures(media.counts)).toBeLessThanOrEqual(skippedFrames.get(1) ?? 0);
  expect(media.soundOffsets.length).toBeGreaterThan(0);
  for (const offset of media.soundOffsets) expect(Math.abs(offset)).toBeLessThan(40);
});

test('a thread that fails ends its outputs, and the next one takes over', async () => {
  const reports: Report[] = [];
  const file = pathToFileURL(path.join(folder, 'outputs-thread.mjs'));
  const outputs = new OutputsThread(file, report => reports.push(report), {
    listen: () => () => {},
  });
  const start = () =>
    outputs.apply({ op: 'start-output', start: recordingTo(path.join(folder, 'failed')) });
  const isWanted = () => vi.waitUntil(() => outputs.wants(1, 'recording'), { timeout: 15_000 });
  const global = { channels: [], backstage: [], multipleRendering: true };
  outputs.apply({ op: 'put-global', state: global });
  start();
  await isWanted();
  const failing = (Reflect.get(outputs, 'thread') as Worker).terminate();
  const unread = share({ i420: new Uint8Array(6) } as ComposedPicture);
  outputs.onPicture(unread);
  await failing;
  expect(unread.readers[0]).toBe(0);
  expect(outputs.wants(1, 'recording')).toBe(false);
  expect(reports.at(-1)).toMatchObject({ info: { type: 'recording', signal: 'stop', code: -4 } });
  start();
  await isWanted();
  await outputs.end();
});

test('a recording outlives the engine, and nothing that wrote it stays behind', async () => {
  const recordings = path.join(folder, 'orphans');
  const engine = fork(path.join(folder, 'recorder.fixture.mjs'), [recordings]);
  await holdsASecond(recordings);
  const writers = readFileSync(`/proc/${engine.pid}/task/${engine.pid}/children`, 'utf8');
  engine.kill('SIGKILL');

  const isRunning = (id: string) => existsSync(`/proc/${id}`);
  expect(writers.trim().split(' ')).toHaveLength(2);
  await vi.waitUntil(() => !writers.trim().split(' ').some(isRunning), { timeout: 10_000 });
  const [file] = readdirSync(recordings);
  const media = await inspect(path.join(recordings, file));
  expect(media.frames).toBeGreaterThan(30);
  expect(media.codecs).toEqual(['h264', 'aac']);
});
