import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import type { MixedBlock } from 'engine/process/parts';
import type { FilterState, InputState } from 'engine/protocol';
import { sleep } from 'util/time';
import { describe, expect, test } from 'vitest';
import { input, program } from '../pictures/records.fixture';
import { Mixer } from './mixer';
import { channels, samplesPerMs, silence } from './samples';

const plain = input('ffmpeg_source', {}, { audioMixers: 1 });

let filters = 100;
const filter = (type: string, settings: FilterState['settings']): FilterState => ({
  handle: filters++,
  type,
  name: type,
  enabled: true,
  settings,
});

/** Full on the left and half on the right, from `startMs` on for 500 ms. */
function tone(startMs: number) {
  const samples = new Float32Array(500 * samplesPerMs * channels);
  for (let index = 0; index < samples.length; index += 2) {
    samples[index] = 0.8;
    samples[index + 1] = 0.4;
  }
  return { samples, startMs };
}

function mixed(states: InputState[], arrange: (mixer: Mixer) => void = () => {}) {
  const mixer = new Mixer(0);
  const blocks: MixedBlock[] = [];
  mixer.listen(block => blocks.push(block));
  mixer.apply({ op: 'put-meters', handles: states.map((_, index) => index) });
  for (const [handle, state] of states.entries()) {
    mixer.apply({ op: 'put-source', handle, state });
    const { samples, startMs } = tone(500);
    mixer.open(handle).write(samples, startMs);
  }
  mixer.setHeard(new Set(states.keys()));
  arrange(mixer);
  for (let now = 0; now < 2000; now += 10) mixer.advance(now);
  return { mixer, blocks };
}

/** What a track holds at a moment, left and right. */
function at(blocks: MixedBlock[], track: number, ms: number) {
  const block = blocks.findLast(({ time }) => time <= ms);
  const samples = block?.tracks.get(track);
  if (!block || !samples) return [0, 0];
  const index = Math.round((ms - block.time) * samplesPerMs) * channels;
  return [samples[index], samples[index + 1]].map(sample => Math.round(sample * 1000) / 1000);
}

describe('what is heard in track 1 while the source plays', () => {
  test.each<{ name: string; state: Partial<InputState>; expected: number[] }>([
    { name: 'as it is', state: {}, expected: [0.8, 0.4] },
    { name: 'fader', state: { volume: 0.5 }, expected: [0.4, 0.2] },
    { name: 'muted', state: { muted: true }, expected: [0, 0] },
    { name: 'mono', state: { forceMono: true }, expected: [0.6, 0.6] },
    { name: 'another track', state: { audioMixers: 0b10 }, expected: [0, 0] },
    { name: 'monitored only', state: { monitoringType: 1 }, expected: [0, 0] },
    { name: 'monitored as well', state: { monitoringType: 2 }, expected: [0.8, 0.4] },
    { name: 'too loud', state: { volume: 2 }, expected: [1, 0.8] },
    {
      name: 'filters before the fader, in their order',
      state: {
        volume: 0.5,
        filters: [filter('invert_polarity_filter', {}), filter('gain_filter', { db: -20 })],
      },
      expected: [-0.04, -0.02],
    },
  ])('$name', ({ state, expected }) => {
    const { blocks } = mixed([{ ...plain, ...state }]);
    expect(at(blocks, 1, 750)).toEqual(expected);
  });

  test('inputs add up in every track of their mask, within full scale', () => {
    const { blocks } = mixed([plain, { ...plain, audioMixers: 0b11, volume: 0.5 }]);
    expect(at(blocks, 1, 750)).toEqual([1, 0.6]);
    expect(at(blocks, 2, 750)).toEqual([0.4, 0.2]);
  });

  test('only what the program shows and what lies on a channel is heard', () => {
    const { blocks } = mixed([plain, { ...plain, audioMixers: 2 }], mixer => {
      mixer.setHeard(new Set());
      mixer.apply(program(null, { channels: [null, 1] }));
    });
    expect(at(blocks, 1, 750)).toEqual([0, 0]);
    expect(at(blocks, 2, 750)).toEqual([0.8, 0.4]);
  });
});

test('what is kept out of the stream is heard in the recording, and fades when that changes', () => {
  const keepOut = (mixer: Mixer, handles: number[]) =>
    mixer.setHeard(new Set([0, 1]), { stream: new Set(handles), recording: new Set() });
  const { mixer, blocks } = mixed([plain, { ...plain, audioMixers: 2 }], made =>
    keepOut(made, [0]),
  );
  const recorded = blocks.map(block => ({
    ...block,
    tracks: block.recordingTracks ?? block.tracks,
  }));
  expect([at(blocks, 1, 750), at(recorded, 1, 750)]).toEqual([
    [0, 0],
    [0.8, 0.4],
  ]);
  expect([at(blocks, 2, 750), at(recorded, 2, 750)]).toEqual(Array(2).fill([0.8, 0.4]));

  keepOut(mixer, []);
  const { samples } = tone(0);
  mixer.open(0).write(samples, 2000);
  for (let now = 2000; now < 2600; now += 10) mixer.advance(now);
  expect(at(blocks, 1, 2300)).toEqual([0.8, 0.4]);
  expect(blocks.at(-1)!.recordingTracks).toBeUndefined();
});

describe.each([
  { what: 'a new source', isNew: true },
  { what: 'a source of the next scene', isNew: false },
])('$what', ({ isNew }) => {
  test.each<{ name: string; state?: Partial<InputState>; keptOut?: number[]; heardMs: number }>([
    { name: 'muted', state: { muted: true }, heardMs: 0 },
    { name: 'kept out of the stream', keptOut: [0], heardMs: 0 },
    { name: 'neither muted nor kept out', heardMs: 400 },
  ])('that is $name streams its first moment or nothing', ({ state, keptOut, heardMs }) => {
    const mixer = new Mixer(0);
    const blocks: MixedBlock[] = [];
    mixer.listen(block => blocks.push(block));
    if (!isNew) mixer.apply({ op: 'put-source', handle: 0, state: plain }, 0);
    mixer.apply({ op: 'put-source', handle: 0, state: { ...plain, ...state } }, 600);
    mixer.setHeard(
      new Set([0]),
      { stream: new Set(keptOut), recording: new Set() },
      undefined,
      600,
    );
    // Its device is being recorded already, as for the source that it follows.
    mixer.open(0).write(tone(0).samples, 500);
    for (let now = 0; now < 1500; now += 10) mixer.advance(now);
    const streamed = blocks.flatMap(({ tracks }) => [...(tracks.get(1) ?? [])]);
    const heard = streamed.filter(sample => sample !== 0).length / channels / samplesPerMs;
    expect(heard).toBeCloseTo(heardMs, 0);
  });
});

describe('music that ducks under a microphone', () => {
  const ducking = filter('compressor_filter', {
    ...{ ratio: 32, threshold: -60, attack_time: 1, sidechain_source: 'microphone' },
  });
  const music = { ...plain, filters: [ducking] };
  const microphone = { ...plain, name: 'microphone', audioMixers: 2 };
  test.each<{ name: string; inputs: InputState[]; heard?: number[]; isDown?: boolean }>([
    { name: 'that is open', inputs: [microphone], isDown: true },
    { name: 'that is muted', inputs: [{ ...microphone, muted: true }] },
    { name: 'whose fader is down', inputs: [{ ...microphone, volume: 0 }] },
    { name: 'that no scene on air shows', inputs: [microphone], heard: [0] },
    { name: 'that is gone', inputs: [] },
  ])('$name', ({ inputs, heard = [0, 1], isDown = false }) => {
    const { blocks } = mixed([music, ...inputs], mixer => mixer.setHeard(new Set(heard)));
    expect(at(blocks, 1, 750)[0] < 0.8).toBe(isDown);
  });
});

test('a film that is late once delays the mixer once, in however many pieces it comes, and not for long', () => {
  const mixer = new Mixer(0);
  const sinks = [0, 1].map(handle => {
    mixer.apply({ op: 'put-source', handle, state: plain });
    return mixer.open(handle);
  });
  let mixedTo = 0;
  mixer.listen(({ time }) => {
    mixedTo = time;
  });
  const [pieceMs, usuallyMs, heldUp] = [10, 20, { from: 1000, until: 1200 }];
  const piece = new Float32Array(pieceMs * samplesPerMs * channels).fill(0.1);
  let written = 0;
  const delays = new Map<number, number>();
  for (let now = 0; now <= 13_000; now += 10) {
    const isHeldUp = now > heldUp.from && now < heldUp.until;
    for (; !isHeldUp && written <= now - usuallyMs - pieceMs; written += pieceMs) {
      for (const sink of sinks) sink.write(piece, written);
    }
    mixer.advance(now);
    delays.set(now, now - mixedTo);
  }
  expect(delays.get(3000)).toBeLessThan(300);
  expect(delays.get(13_000)).toBeLessThan(150);
});

test.each([0, 300, -300])('sound shifted by %i ms begins exactly then', syncOffsetMs => {
  const { blocks } = mixed([{ ...plain, syncOffsetMs }]);
  const begin = 500 + syncOffsetMs;
  expect(at(blocks, 1, begin - 1)).toEqual([0, 0]);
  expect(at(blocks, 1, begin + 30)).toEqual([0.8, 0.4]);
  expect(at(blocks, 1, begin + 499)).toEqual([0.8, 0.4]);
  expect(at(blocks, 1, begin + 501)).toEqual([0, 0]);
  // blocks follow each other without a gap, whatever the offset
  for (const [index, { time }] of blocks.entries()) {
    expect(time).toBeCloseTo(blocks[0].time + (index * 1024) / 48, 6);
  }
});

describe('what is said between 3 and 4 s stays private, and nothing else', () => {
  const ways: { name: string; hush: Partial<InputState> | 'hide' | 'remove' }[] = [
    { name: 'muted', hush: { muted: true } },
    { name: 'fader down', hush: { volume: 0 } },
    { name: 'only monitored', hush: { monitoringType: 1 } },
    { name: 'hidden', hush: 'hide' },
    { name: 'removed', hush: 'remove' },
  ];
  test.each(
    ways.flatMap(way => [
      { ...way, offset: 0, otherOffset: 0 },
      { ...way, offset: 300, otherOffset: 0 },
      { ...way, offset: 0, otherOffset: -500 },
    ]),
  )('$name, shifted by $offset ms beside one shifted by $otherOffset ms', row => {
    const { hush, offset, otherOffset } = row;
    const mixer = new Mixer(0);
    const heard: { time: number; level: number }[] = [];
    mixer.listen(({ time, tracks }) => {
      const samples = tracks.get(1) ?? new Float32Array(1024 * channels);
      for (let at = 0; at < 1024; at += samplesPerMs)
        heard.push({ time: time + at / samplesPerMs, level: samples[at * channels] });
    });
    const state = { ...plain, syncOffsetMs: offset };
    const put = (now: number, handle: number, more: Partial<InputState> = {}) =>
      mixer.apply({ op: 'put-source', handle, state: { ...state, ...more } }, now);
    put(0, 2, { syncOffsetMs: otherOffset });
    put(0, 1);
    mixer.setHeard(new Set([1]), undefined, undefined, 0);
    let sink = mixer.open(1);
    for (let now = 0; now < 6000; now += 10) {
      const said = now > 3000 && now <= 4000 ? 0.9 : 0.2;
      sink.write(new Float32Array(10 * samplesPerMs * channels).fill(said), now - 10);
      if (now === 3000) {
        if (hush === 'hide') mixer.setHeard(new Set(), undefined, undefined, now);
        else if (hush === 'remove') mixer.apply({ op: 'drop-source', handle: 1 }, now);
        else put(now, 1, hush);
      }
      if (now === 4000) {
        put(now, 1);
        mixer.setHeard(new Set([1]), undefined, undefined, now);
        if (hush === 'remove') sink = mixer.open(1);
      }
      mixer.advance(now);
    }
    const loud = heard.filter(({ level }) => level > 0.1).map(({ time }) => time - offset);
    const [end, begin] = [loud.findLast(time => time < 3500), loud.find(time => time > 3500)];
    expect([end, begin].map(time => Math.round(time! / 20))).toEqual([150, 200]);
    expect(heard.filter(({ level }) => level > 0.5).length).toBeLessThan(15);
  });
});

test('half way through a transition one scene is half as loud, but what lies on a channel is not', () => {
  const { blocks } = mixed([plain, { ...plain, audioMixers: 2 }], mixer => {
    mixer.apply(program(null, { channels: [null, 1] }));
    const half = [0, 1].map(handle => [handle, 0.5] as const);
    mixer.setHeard(new Set([0, 1]), undefined, new Map(half));
  });
  expect([at(blocks, 1, 750), at(blocks, 2, 750)]).toEqual([
    [0.4, 0.2],
    [0.8, 0.4],
  ]);
});

test('a source that ends is heard to its end, and one that stops until then', () => {
  const { mixer, blocks } = mixed([{ ...plain, syncOffsetMs: 300 }, plain], mixer => {
    const [film, clip] = [0, 1].map(() => mixer.open(0));
    for (const sink of [film, clip]) sink.write(tone(0).samples, 1000);
    film.close();
    clip.flush(1200);
  });
  expect(mixer.readMeters()).toHaveLength(2);
  expect(at(blocks, 1, 1450)).toEqual([1, 0.8]);
  expect(at(blocks, 1, 1550)).toEqual([0.8, 0.4]);
  expect(at(blocks, 1, 1790)).toEqual([0.8, 0.4]);
  expect(at(blocks, 1, 1810)).toEqual([0, 0]);
});

test('levels hold the gain of the fader, also while muted, and tell silence apart', () => {
  const { mixer } = mixed([{ ...plain, muted: true, volume: 0.5 }, { ...plain, volume: 0 }, plain]);
  const records = mixer.readMeters();
  expect(records.map(({ handle }) => handle)).toEqual([0, 1, 2]);
  expect(records[0].inputPeak[0]).toBeCloseTo(-1.94, 1);
  expect(records[0].peak[0]).toBeCloseTo(-1.94 - 6.02, 1);
  expect(records[1].peak[0]).toBeCloseTo(-1.94 - 100, 1);
  expect(mixer.readMeters()).toEqual([]);

  for (let now = 2000; now < 2200; now += 10) mixer.advance(now);
  const quiet = [silence, silence];
  expect(mixer.readMeters()[2]).toEqual({
    handle: 2,
    peak: quiet,
    inputPeak: quiet,
    magnitude: quiet,
  });
});

test('the meter of a source that has ended falls to silence', () => {
  const { mixer } = mixed([], mixer => {
    mixer.apply({ op: 'put-meters', handles: [0] });
    mixer.apply({ op: 'put-source', handle: 0, state: plain });
  });
  const sink = mixer.open(0);
  sink.write(tone(2000).samples, 2000);
  const readAt = (now: number) => {
    mixer.advance(now);
    return mixer.readMeters().map(({ peak }) => Math.round(peak[0]));
  };
  expect(readAt(2400)).toEqual([-2]);
  sink.close();
  mixer.advance(3000);
  mixer.readMeters();
  expect([3100, 6000, 9000].map(readAt)).toEqual([[silence], [silence], []]);
});

test('what a source was set to before is let go, also of one without a sound', async () => {
  const mixer = new Mixer(0);
  const former = [0, 1].map(handle => {
    const state = { ...plain };
    mixer.apply({ op: 'put-source', handle, state });
    return new WeakRef(state);
  });
  mixer.open(1);
  for (const handle of [0, 1]) {
    mixer.apply({ op: 'put-source', handle, state: { ...plain } }, 1000);
  }
  for (let now = 0; now < 2000; now += 10) mixer.advance(now);

  setFlagsFromString('--expose_gc');
  const collectGarbage: () => void = runInNewContext('gc');
  await sleep(0);
  collectGarbage();
  expect(former.map(state => state.deref())).toEqual([undefined, undefined]);
});
