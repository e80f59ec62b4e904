/*
 * Tests the way of sound and pictures between the engine and its guests, piece by piece. Colours
 * are folded into planar form and back, the page's dialogue about the server is played through,
 * and mixers are fed with blocks of known loudness and time to see what is heard. The last test
 * asks which displays show a withheld source. Each test builds its own objects, and those that
 * open a compositor or a studio have it closed at the end.
 */
import type { InputState } from 'engine/protocol';
import { expect, onTestFinished, test } from 'vitest';
import { createTestCompositor } from '../compositor/compositor.fixture';
import { input } from '../pictures/records.fixture';
import { pixelAt, TestStudio } from '../pictures/studio.fixture';
import { Mixer } from '../sound/mixer';
import { channels, samplesPerMs } from '../sound/samples';
import { Dialogue } from './page/dialogue';
import { packSound } from './page/to-engine';
import { readHeader } from './track-format';

test('pictures are folded and unfolded in either standard', async () => {
  const compositor = await createTestCompositor(1);
  onTestFinished(() => compositor.close());
  // Pure red, green and blue as each standard defines them.
  for (const [isBt601, colour, expected] of [
    [true, 0xff0000ff, [81, 90, 240]],
    [true, 0xff00ff00, [145, 54, 34]],
    [true, 0xffff0000, [41, 240, 110]],
    [false, 0xff0000ff, [63, 102, 240]],
  ] as const) {
    const surface = compositor.createSurface(2, 2, { isBt601 });
    compositor.compose(surface, [], { background: colour, planar: true });
    const unfolded = compositor.createBitmap(2, 2);
    compositor.unfold(surface.planar, unfolded, { isBt601 });
    // A 2 by 2 picture has four brightness bytes, then one for blue and one for red. From index 3
    // on, these are the last brightness and both colours; one unfolded pixel follows them.
    const seen = [
      ...compositor.planarBytes(surface).subarray(3),
      ...compositor.memory.bytes(unfolded.address, 4),
    ];
    const wanted = [...expected, ...new Uint8Array(Uint32Array.of(colour).buffer)];
    expect(seen.filter((value, at) => Math.abs(value - wanted[at]) > 2)).toEqual([]);
  }
});

test('work that the server has left waiting is given up, and its end answers no later call', async () => {
  const dialogue = new Dialogue();
  const ask = (what: string) =>
    new Promise<void>((goOn, giveUp) => dialogue.ask({ what }, { goOn, giveUp }));
  expect(await dialogue.begin(() => ask('forgotten'))).toEqual({ what: 'forgotten' });

  const work = async () => {
    // Beginning anew has rejected the forgotten question. This pause lets that failure arrive
    // while the new work is under way; it belongs to a turn already answered and must not touch
    // this one.
    await new Promise(setImmediate);
    await ask('connect');
    await ask('produce');
  };
  expect(await dialogue.begin(work)).toEqual({ what: 'connect' });
  expect(await dialogue.resume(true)).toEqual({ what: 'produce' });
  expect(await dialogue.resume(true)).toEqual({});
  // `resume` throws at once instead of returning a rejected promise, so the call is wrapped in a
  // function.
  expect(() => dialogue.resume(true)).toThrow('Nothing waits');
});

test('guests get a microphone at once and filtered, without the fader, and not while it is muted', () => {
  const now = performance.now();
  const mixer = new Mixer(now);
  const gain = { handle: 2, type: 'gain_filter', name: '', enabled: true, settings: { db: 6.02 } };
  const put = (muted: boolean) => {
    const state = input('wasapi_input_capture', {}, { muted, volume: 0, filters: [gain] });
    mixer.apply({ op: 'put-source', handle: 1, state });
  };
  put(false);
  const heard: number[] = [];
  const end = mixer.tap(1, samples => heard.push(Number(samples[0].toFixed(2))));
  expect(mixer.isNeeded(1)).toBe(true);
  const sink = mixer.open(1);
  sink.write(new Float32Array(960).fill(0.25), now);
  put(true);
  sink.write(new Float32Array(960).fill(0.25), now);
  // 6.02 dB doubles 0.25 to 0.5, and the volume of 0 has no effect here. The muted block arrives
  // too, as silence, and both come without the mixer being advanced.
  expect(heard).toEqual([0.5, 0]);
  end();
  expect(mixer.isNeeded(1)).toBe(false);
});

test('of what was said while the engine stood still, guests get nothing that was muted', () => {
  const now = performance.now();
  const mixer = new Mixer(now - 1000);
  const put = (muted: boolean, agoMs: number) => {
    const state = input('wasapi_input_capture', {}, { muted });
    mixer.apply({ op: 'put-source', handle: 1, state }, now - agoMs);
  };
  put(false, 1000);
  let heardMs = 0;
  mixer.tap(1, block => {
    if (block[0]) heardMs += block.length / channels / samplesPerMs;
  });
  const said = new Float32Array(500 * samplesPerMs * channels).fill(0.25);
  mixer.open(1).write(said, now - 500);
  // Both are read after the sound.
  put(true, 400);
  put(false, 200);
  mixer.advance(now);
  // The sound covers the last 500 ms. Muted from 400 to 200 ms ago, it loses 200 ms, and 300
  // remain.
  expect(Math.abs(heardMs - 300)).toBeLessThan(25);
});

test('a guest is monitored at once and only once, at the fader, and not while muted or off the program', () => {
  const now = performance.now();
  const mixer = new Mixer(now);
  const [played, mixed]: number[][] = [[], []];
  mixer.monitor = { takes: () => true, write: block => mixed.push(Math.max(...block)) };
  const sink = mixer.openConversation(1, block => played.push(block.at(-1)!));
  const speak = (more: Partial<InputState>, heard = [1]) => {
    const state = input('mediasoupconnector', {}, { monitoringType: 1, volume: 0.5, ...more });
    mixer.apply({ op: 'put-source', handle: 1, state });
    mixer.setHeard(new Set(heard));
    sink.write(new Float32Array(960).fill(0.5), now);
  };
  speak({ muted: true });
  speak({}, []);
  speak({ monitoringType: 0 });
  speak({});
  // Four blocks were written and two are played: a silent one, and the last, where 0.5 at a volume
  // of 0.5 gives 0.25.
  expect(played).toEqual([0, 0.25]);
  // The mixer's monitor takes whatever it is offered, so a block there would mean that the guest
  // is heard twice.
  mixer.advance(now + 300);
  expect(mixed).toEqual([]);
});

test('what a guest has said while the page was busy keeps its times', () => {
  const now = performance.now();
  const times = [30, 20, 10, 0].map(ageMs => {
    const timestamp = (now - ageMs) * 1000;
    const sound = { numberOfFrames: 480, numberOfChannels: 1, timestamp, copyTo() {} };
    const piece = packSound(sound as Partial<AudioData> as AudioData);
    return readHeader(new Uint8Array(piece)).epochMs;
  });
  for (const [at, time] of times.entries()) {
    // The first piece is the base, so this checks the steps of 10 ms between the pieces and not
    // the clock itself.
    expect(Math.abs(time - times[0] - at * 10)).toBeLessThan(2);
  }
});

test('a withheld source is in no scene, whatever its items say, but in a display of its own', async () => {
  const studio = await TestStudio.open();
  onTestFinished(() => studio.close());
  studio.input(
    1,
    'color_source',
    { color: 0xff0000ff, width: 320, height: 180 },
    { isWithheld: true },
  );
  studio.scene(2, [{ source: 1 }]);
  studio.program(2);
  const program = await (await studio.watch())();
  const itself = await (await studio.watch({ source: 1 }))();
  // The point is the middle of the 320 by 180 source, which the program leaves black and the
  // source's own display shows in red.
  expect(pixelAt(program, 160, 90)).toEqual([0, 0, 0]);
  expect(pixelAt(itself, 160, 90)).toEqual([255, 0, 0]);
});
