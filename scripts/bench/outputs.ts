/*
 * Puts one busy scene on a wide and a tall canvas, streams each to its own local RTMP server and
 * records the wide one. Once all three outputs report their start and have settled, it takes the
 * engine's figures before and after a measured stretch. The difference in skipped frames is the
 * figure, and encoded frames and processor use go to the notes.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { availableParallelism, tmpdir } from 'node:os';
import { join } from 'node:path';
import { context, program } from 'engine/process/pictures/records.fixture';
import type { Change, EncoderSettings, StreamName } from 'engine/protocol';
import { RtmpServer } from 'test/stand-ins/rtmp-server';
import { sleep } from 'util/time';
import { Engine } from './engine/engine';
import { allCores, measureCores } from './engine/processors';
import { busyScene } from './engine/scene';

/**
 * Left out of the measurement, so that the cost of starting the outputs doesn't count.
 */
const settleSeconds = 3;
const seconds = 30;

const encoder = (width: number, height: number, bitrate: number): EncoderSettings => ({
  ...{ encoder: 'x264', preset: 'veryfast', rateControl: 'CBR', bitrate, crf: 23 },
  ...{ keyframeSeconds: 2, profile: '', tune: '', options: '', width, height },
});

const audio = { track: 1, bitrate: 160, name: '' };

const stream = (
  name: StreamName,
  server: RtmpServer,
  canvas: number,
  video: EncoderSettings,
): Change => ({
  op: 'start-output',
  start: {
    output: 'stream',
    ...{ stream: name, context: canvas, server: server.address, key: name },
    ...{ video, audio, delaySeconds: 0, keepDelayOnReconnect: true },
    reconnect: { enabled: false, retryDelaySeconds: 1, maxRetries: 1 },
  },
});

/** Shows the whole scene on the second canvas as well. */
function onBothCanvases(changes: Change[]): Change[] {
  // The copies need ids of their own: among 10 items, item 3 appears again as 13. This holds while
  // the ids in a scene span no more than its length. Changes other than scenes pass through as
  // they are.
  return changes.map(change => {
    if (change.op !== 'put-source' || change.state.kind !== 'scene') return change;
    const { items } = change.state;
    const second = items.map(item => ({ ...item, id: item.id + items.length, context: 2 }));
    return { ...change, state: { ...change.state, items: [...items, ...second] } };
  });
}

/** Both canvases on air at 60 frames a second, each to a server of its own, while one is recorded. */
async function run() {
  const folder = mkdtempSync(join(tmpdir(), 'outputs-'));
  const servers = await Promise.all([RtmpServer.start(), RtmpServer.start()]);
  const engine = new Engine();
  try {
    await engine.report('ready');
    const wide = encoder(1920, 1080, 6000);
    // The waits are set up before the outputs are started, so a start signal that comes early
    // isn't missed. The stream started as `horizontal` is awaited as the service `default`.
    const started = Promise.all([
      engine.report('output', ({ info }) => info.service === 'default' && info.signal === 'start'),
      engine.report('output', ({ info }) => info.service === 'vertical' && info.signal === 'start'),
      engine.report('output', ({ info }) => info.type === 'recording' && info.signal === 'start'),
    ]);
    // The canvases and what they show go in first, since the outputs below refer to contexts 1 and
    // 2.
    engine.apply(
      context(1, 1920, 1080, 60),
      context(2, 720, 1280, 60),
      ...onBothCanvases(busyScene(10, folder, 1920)),
      program(10),
    );
    await sleep(1000);
    engine.apply(
      stream('horizontal', servers[0], 1, wide),
      stream('vertical', servers[1], 2, encoder(720, 1280, 4000)),
      {
        op: 'start-output',
        start: {
          output: 'recording',
          encoderOf: 'stream',
          ...{ context: 1, video: wide, audio: [audio], split: null },
          file: {
            ...{ folder, nameFormat: 'recording', format: 'mp4' },
            ...{ overwriteIfExists: true, withoutSpaces: false },
          },
        },
      },
    );
    await started;
    await sleep(settleSeconds * 1000);
    // `measureCores` takes up the time between the two reports, so the frames and the processor
    // use cover the same stretch.
    const before = await engine.report('figures');
    const cores = await measureCores(engine.id, seconds);
    const after = await engine.report('figures');

    // The engine's counts run on from its start, so the earlier ones are taken off: 5 and 2
    // before, 8 and 2 after give 3. A canvas without an earlier count starts from 0.
    const count = (name: 'skippedFrames' | 'encodedFrames') =>
      after.contexts.reduce((sum, canvas, index) => {
        return sum + canvas[name] - (before.contexts[index]?.[name] ?? 0);
      }, 0);
    return {
      figure: count('skippedFrames'),
      notes: [
        `${count('encodedFrames')} frames encoded in ${seconds} s, both canvases together`,
        `${after.droppedFrames} dropped on the way to the servers`,
        `${allCores(cores).toFixed(1)} cores; the machine has ${availableParallelism()}`,
      ],
    };
  } finally {
    // The engine closes first, because it streams to these servers and records into this folder.
    await engine.close();
    await Promise.all(servers.map(server => server.close()));
    rmSync(folder, { recursive: true });
  }
}

export default { name: 'outputs', goal: 0, unit: 'skipped frames', run };
