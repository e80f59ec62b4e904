/*
 * Runs one engine for many minutes, streaming to a local server while it records in parts of a
 * minute, to find slow changes that a short run would miss. The clip flashes and beeps together,
 * so the offset between both in a finished part shows how far sound and picture have moved apart.
 * Each round of the loop waits for one part, inspects and deletes it, and samples the memory; the
 * summary compares the rounds.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { inspect } from 'engine/process/outputs/signal.fixture';
import { context, input, program, scene } from 'engine/process/pictures/records.fixture';
import type { EncoderSettings } from 'engine/protocol';
import { RtmpServer } from 'test/stand-ins/rtmp-server';
import { sleep } from 'util/time';
import { Engine } from '../engine/engine';

/**
 * The loop counts finished parts as minutes, so this has to stay at 60.
 */
const partSeconds = 60;
const warmUpMinutes = 2;
const video: EncoderSettings = {
  ...{ encoder: 'x264', preset: 'veryfast', rateControl: 'CBR', bitrate: 3000, crf: 23 },
  ...{ keyframeSeconds: 2, profile: '', tune: '', options: '', width: 1280, height: 720 },
};
const audio = { track: 1, bitrate: 160, name: '' };

/** Flashes and beeps at the beginning of each second. */
function makeClip(file: string) {
  // True for the first tenth of each second. It switches the white box and multiplies the tone, so
  // flash and beep share one clock.
  const isOn = 'lt(mod(t,1),0.1)';
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-f', 'lavfi', '-i'],
    `color=black:s=640x360:r=30:d=600,drawbox=enable='${isOn}':color=white:t=fill`,
    ...['-f', 'lavfi', '-i', `aevalsrc='0.5*sin(2*PI*1000*t)*${isOn}':s=48000:d=600`],
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', '-c:a', 'aac', file],
  ]);
}

/** Megabytes of the engine and everything that it started. */
function memoryOf(engine: Engine) {
  // Pss divides shared pages among the processes that share them, so the sum does not count them
  // twice. The kernel gives kilobytes; a missing line counts as 0.
  const sizeOf = (id: string | number) => {
    const size = /^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${id}/smaps_rollup`, 'utf8'));
    return Number(size?.[1] ?? 0) / 1024;
  };
  // Linux lists children by the thread that started them, so the lists of all threads are joined.
  const children = readdirSync(`/proc/${engine.id}/task`).flatMap(thread =>
    readFileSync(`/proc/${engine.id}/task/${thread}/children`, 'utf8').split(' ').filter(Boolean),
  );
  return [engine.id, ...children].reduce<number>((sum, id) => sum + sizeOf(id), 0);
}

/** Streams and records for many minutes; says how far sound and picture part, and what memory does. */
export async function run(minutes: number) {
  const folder = mkdtempSync(join(tmpdir(), 'long-'));
  const server = await RtmpServer.start();
  const engine = new Engine();
  try {
    await engine.report('ready');
    const clip = join(folder, 'clip.mp4');
    makeClip(clip);
    // Doubling the 640 by 360 clip fills the canvas of 1280 by 720.
    engine.apply(
      context(1, 1280, 720, 30),
      {
        op: 'put-source',
        handle: 1,
        state: input('ffmpeg_source', { is_local_file: true, local_file: clip, looping: true }),
      },
      { op: 'put-source', handle: 2, state: scene([{ source: 1, scaleX: 2, scaleY: 2 }]) },
      program(2),
    );
    await sleep(1000);
    const common = { context: 1, video };
    // The recording names the stream in encoderOf, and is listed after it.
    engine.apply(
      {
        op: 'start-output',
        start: {
          ...{ output: 'stream', stream: 'horizontal', server: server.address, key: 'long' },
          ...{ ...common, audio, delaySeconds: 0, keepDelayOnReconnect: false },
          reconnect: { enabled: true, retryDelaySeconds: 1, maxRetries: 25 },
        },
      },
      {
        op: 'start-output',
        start: {
          ...{ output: 'recording', encoderOf: 'stream', ...common, audio: [audio] },
          split: { every: 'time', seconds: partSeconds },
          file: {
            ...{ folder, nameFormat: 'part %hh-%mm-%ss', format: 'mkv' },
            ...{ overwriteIfExists: false, withoutSpaces: false },
          },
        },
      },
    );

    // Keeps its sign and is compared by size: -40 replaces 30, and then 35 does not replace -40.
    let furthest = 0;
    const usual: number[] = [];
    let settled = 0;
    let highest = 0;
    for (let minute = 1; minute <= minutes; minute++) {
      // The engine's reports are not stored, so the work of a round must be done before the next
      // part is written, or the loop waits for a later one.
      const { file } = await engine.report('output', ({ info }) => info.signal === 'wrote');
      const { soundOffsets } = await inspect(file!);
      for (const offset of soundOffsets) {
        if (Math.abs(offset) > Math.abs(furthest)) furthest = offset;
      }
      // Deleted at once, so the disk does not fill over a long run.
      rmSync(file!);
      // A picture that the machine was too busy for moves one flash; sound that drifts moves them all.
      const median = soundOffsets.toSorted((a, b) => a - b)[Math.floor(soundOffsets.length / 2)];
      usual.push(median);
      const memory = memoryOf(engine);
      // Overwritten through the warm-up, so the second minute's value stays as the base for the
      // growth.
      if (minute <= warmUpMinutes) settled = memory;
      // Includes the warm-up, so the growth is never below zero.
      highest = Math.max(highest, memory);
      console.log(
        `${minute} min: sound usually ${median.toFixed(1)} ms after the picture, at most ${furthest.toFixed(1)},`,
        `${soundOffsets.length} beeps, ${memory.toFixed(0)} MB`,
      );
    }
    const { contexts, droppedFrames } = await engine.report('figures');
    // Medians of 12, 15 and 11 ms give a drift of 4, even if a single beep was much further off.
    return {
      furthestMs: furthest,
      /** Between the medians of all minutes. */
      driftMs: Math.max(...usual) - Math.min(...usual),
      growthMB: highest - settled,
      skippedFrames: contexts[0].skippedFrames,
      droppedFrames,
    };
  } finally {
    // The engine streams to the server and records into the folder, so it ends before both.
    await engine.close();
    await server.close();
    rmSync(folder, { recursive: true });
  }
}
