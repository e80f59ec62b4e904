import { execFileSync } from 'node:child_process';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Change, InputState, Settings } from 'engine/protocol';
import { makeFolder } from 'test/helpers/folder';
import { sleep } from 'util/time';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { EngineTime } from '../parts';
import { context, input, program, scene } from '../pictures/records.fixture';
import { TestStudio } from '../pictures/studio.fixture';
import { SoundSide } from '.';
import { blockLength, channels, samplesPerMs } from './samples';

/** What every source plays all the time: any other level in the mix is a fault. */
const level = 0.25;
const steady = ['-f', 'lavfi', '-i', `aevalsrc=${level}|${level}:s=48000`];
const folder = makeFolder();
const page = `<script>
  const context = new AudioContext();
  const hum = new ConstantSourceNode(context, { offset: ${level} });
  hum.connect(context.destination);
  hum.start();
</script>`;

function makeFilm(name: string, seconds: number) {
  const path = join(folder, name);
  const picture = ['-f', 'lavfi', '-i', 'color=red:s=64x64:r=30'];
  const codecs = ['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', '-c:a', 'flac'];
  execFileSync('ffmpeg', [
    ...['-v', 'error', ...picture, ...steady, '-t', String(seconds), ...codecs, path],
  ]);
  return path;
}

let radio: Server;
let sound: SoundSide;
let studio: TestStudio;
/** By track, in milliseconds: the lowest and the highest sample. */
const heard = Array.from({ length: 6 }, () => new Map<number, [number, number]>());

beforeAll(async () => {
  const wave = execFileSync('ffmpeg', ['-v', 'error', ...steady, '-t', '1', '-f', 'wav', 'pipe:1']);
  const second = wave.subarray(-48_000 * channels * 2);
  radio = createServer((_, response) => {
    // As stations do, it begins with more than a moment.
    for (const part of [wave, second, second]) response.write(part);
    const sending = setInterval(() => response.write(second), 1000);
    response.on('close', () => clearInterval(sending));
  });
  await new Promise<void>(resolve => radio.listen(0, '127.0.0.1', resolve));
  sound = new SoundSide({ steady }, () => {});
  sound.listen(({ time, tracks }) => {
    for (const [track, moments] of heard.entries()) {
      const samples = tracks.get(track + 1) ?? new Float32Array(blockLength * channels);
      for (let at = 0; at < blockLength; at += samplesPerMs) {
        const part = samples.subarray(at * channels, (at + samplesPerMs) * channels);
        const moment = Math.round(time + at / samplesPerMs);
        moments.set(moment, [Math.min(...part), Math.max(...part)]);
      }
    }
  });
  studio = await TestStudio.open({ steady }, sound);
  apply(context(1, 64, 64, 30));
});
afterAll(async () => {
  await studio.close();
  sound.close();
  radio.closeAllConnections();
  radio.close();
});

function apply(...changes: Change[]) {
  for (const change of changes) sound.apply(change);
  studio.apply(...changes);
}

/** Of the milliseconds between two moments, those in which a track isn't as loud as it should be. */
function faults(track: number, from: EngineTime, to: EngineTime, expected: number) {
  let count = 0;
  for (let moment = Math.ceil(from); moment < to; moment++) {
    const found = heard[track].get(moment);
    if (!found?.every(sample => Math.abs(sample - expected) < 0.02)) count++;
  }
  return count;
}

/** A busy machine loses sound now and then; a fault of ours shows in every round. */
async function bestOf(rounds: number, playRound: () => Promise<string[]>) {
  let found = await playRound();
  for (let round = 1; found.length > 0 && round < rounds; round++) found = await playRound();
  return found;
}

test('each kind of source is heard from and until the very moment, without a burst or a hole', async () => {
  const address = `http://127.0.0.1:${(radio.address() as AddressInfo).port}/radio.wav`;
  const film = makeFilm('film.mkv', 60);
  const kinds: [name: string, type: string, settings: Settings][] = [
    ['device', 'wasapi_input_capture', { device_id: 'steady' }],
    ['film', 'ffmpeg_source', { local_file: film }],
    ['looped film', 'ffmpeg_source', { local_file: makeFilm('loop.mkv', 1), looping: true }],
    ['page', 'browser_source', { url: `data:text/html,${encodeURIComponent(page)}` }],
    ['network', 'ffmpeg_source', { is_local_file: false, input: address }],
    ['guest', 'mediasoupconnector', {}],
  ];
  const put = (more: Partial<InputState> = {}) => {
    const states = kinds.map(([, type, settings], track) =>
      input(type, settings, { audioMixers: 1 << track, ...more }),
    );
    apply(...states.map((state, at): Change => ({ op: 'put-source', handle: at + 1, state })));
  };
  put();
  apply({ op: 'put-source', handle: 10, state: scene(kinds.map((_, at) => ({ source: at + 1 }))) });

  const guest = sound.openConversation(6);
  let said = performance.now();
  const speaking = setInterval(() => {
    for (; said + 20 < performance.now(); said += 20) {
      guest.write(new Float32Array(20 * samplesPerMs * channels).fill(level), said);
    }
  }, 10);

  const now = () => performance.now();
  const round = async () => {
    apply(program(10));
    const allAreHeard = () => {
      const isMissing = (track: number) => faults(track, now() - 2000, now() - 1000, level) > 200;
      expect(kinds.filter((_, track) => isMissing(track)).map(([name]) => name)).toEqual([]);
    };
    await vi.waitFor(allAreHeard, 60_000);

    const found: string[] = [];
    const pass = async (name: string, expected: number, change: () => void, margin = 20) => {
      change();
      const from = now() + margin;
      await sleep(600);
      // What is heard there reaches up to 1.5 ms further, where the next change begins.
      const to = now() - 2;
      return () => {
        for (const [track, [kind]] of kinds.entries()) {
          const count = faults(track, from, to, expected);
          if (count > 0) found.push(`${kind}, ${name}: ${count} ms`);
        }
      };
    };
    const busy = () => {
      for (const until = now() + 200; now() < until; );
    };
    const checks = [
      await pass('during a stall', level, busy, -300),
      await pass('muted', 0, () => put({ muted: true })),
      await pass('open', level, () => put()),
      await pass('hidden', 0, () => apply(program(null))),
    ];
    // What is mixed comes later than it was made.
    await sleep(1000);
    for (const check of checks) check();
    return found;
  };
  const found = await bestOf(5, round);
  clearInterval(speaking);
  expect(found).toEqual([]);
}, 300_000);

test('a film is heard to its last sample', async () => {
  const state = input('ffmpeg_source', { local_file: makeFilm('short.mkv', 0.8) });
  apply({ op: 'put-source', handle: 20, state });
  apply({ op: 'put-source', handle: 21, state: scene([{ source: 20 }]) });
  const found = await bestOf(5, async () => {
    heard[0].clear();
    apply(program(21));
    const loud = () => [...heard[0].values()].filter(([, highest]) => highest > level / 2).length;
    await vi.waitFor(() => expect(loud()).toBeGreaterThan(0), 20_000);
    await sleep(2000);
    apply(program(null));
    return Math.abs(loud() - 800) < 20 ? [] : [`heard for ${loud()} ms`];
  });
  expect(found).toEqual([]);
});
