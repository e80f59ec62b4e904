import { expect, test } from 'vitest';
import { createTestCompositor } from '../compositor/compositor.fixture';
import { frameHeader, type MediaStreams, type StreamEvents } from '../media/media-streams';
import { Deinterlacer, methods } from './deinterlacer';
import { LivePicture } from './live-picture';

/** A camera whose pictures the test gives: brightness as it says, without colour. */
async function openCamera(width: number, height: number) {
  const compositor = await createTestCompositor(1);
  let events!: StreamEvents;
  const places: number[] = [];
  const media: MediaStreams = {
    probe: () => Promise.reject(),
    open(_options, listener) {
      events = listener;
      return { addPlace: place => places.push(place), pauseSound() {}, close() {} };
    },
  };
  const nothing = () => {};
  const camera = new LivePicture(compositor, media, [], nothing, nothing);
  events.onSize!(width, height);
  return {
    camera,
    compositor,
    give(brightness: (x: number, y: number) => number) {
      const place = places.shift()!;
      const pixels = Array.from({ length: width * height }, (_, at) =>
        brightness(at % width, Math.floor(at / width)),
      );
      compositor.memory.bytes(place + frameHeader, pixels.length).set(pixels);
      const colours = place + frameHeader + pixels.length;
      compositor.memory.bytes(colours, 2 * Math.ceil(width / 2) * Math.ceil(height / 2)).fill(128);
      events.onFrame(place);
    },
    async close() {
      camera.close();
      await compositor.close();
    },
  };
}

test.each([30, 60])(
  'a camera at the canvas’s own %i pictures a second loses none as the two drift',
  async rate => {
    const { camera, give, close } = await openCamera(16, 16);
    // The camera's clock is slow by 50 millionths, and its pictures come a little unevenly.
    const interval = 1000 / rate;
    const moments = Array.from({ length: 600 * rate }, (_, count) => [
      { time: count * interval * (1 + 50e-6) + 5 + Math.sin(count * 7), isFrame: false },
      { time: count * interval + 1 + Math.sin(count * 11), isFrame: true },
    ]).flat();
    moments.sort((a, b) => a.time - b.time);
    let number = 0;
    let last: number | null = null;
    let missed = 0;
    for (const { time, isFrame } of moments) {
      if (isFrame) {
        const picture = camera.picture(time);
        if (!picture) continue;
        const shown = Math.round((picture.read()[0] / 255) * 219);
        if (last !== null && (shown - last + 200) % 200 > 1) missed++;
        last = shown;
        continue;
      }
      number = (number + 1) % 200;
      give(() => 16 + number);
    }
    expect(missed).toBeLessThan(3);
    await close();
  },
);

test('an interlaced camera can be shown without its combs, at either rate, beside its own pictures', async () => {
  const [width, height] = [75, 31];
  const { camera, give, compositor, close } = await openCamera(width, height);
  const modes = methods.flatMap(method =>
    [false, true].flatMap(bottomFirst =>
      [false, true].map(doubleRate => ({ method, bottomFirst, doubleRate })),
    ),
  );
  /** Where a bright bar begins that moves by 2 in each moment, in every row. */
  const barsOf = (pixels: Uint8Array) =>
    Array.from({ length: height }, (_, y) =>
      Array.from({ length: width }, (_, x) => pixels[(y * width + x) * 4] > 128).indexOf(true),
    );
  for (const mode of modes) {
    const { bottomFirst, doubleRate } = mode;
    const before = compositor.memory.bytesInUse;
    const deinterlacer = new Deinterlacer(compositor, mode);
    const seen: number[] = [];
    for (let time = 0; time < 20; time++) {
      if (time % 2 === 0) {
        give((x, y) => {
          const moment = time + ((y % 2 === 0) === bottomFirst ? 1 : 0);
          return x >= 4 + moment * 2 && x < 20 + moment * 2 ? 235 : 16;
        });
      }
      const bars = new Set(barsOf(camera.picture(time, deinterlacer)!.read()));
      // The first picture has none before it that would tell what moves.
      if (time > 3) expect([...bars], `at ${time}`).toHaveLength(1);
      seen.push([...bars][0]);
      const first = 4 + 2 * (time - (time % 2));
      const own = new Set(barsOf(camera.picture(time)!.read()));
      expect(own, `as it came, at ${time}`).toEqual(new Set([first, first + 2]));
    }
    const steps = seen.slice(4).map((bar, index) => bar - seen[index + 3]);
    expect(new Set(steps.slice(1)), 'what moves').toEqual(new Set(doubleRate ? [2] : [0, 4]));
    deinterlacer.close();
    expect(compositor.memory.bytesInUse - before).toBeLessThan(20_000);
  }
  await close();
});
