/*
 * Feeds the video delay with plain pictures and checks which one comes back, how much memory is
 * kept and what happens after a failed allocation. The tests pass the times in themselves, so none
 * waits for the delay; only the forgetting after idleness runs on the real clock.
 */
import { eventually } from 'test/helpers/eventually';
import { expect, test, vi } from 'vitest';
import { Bitmap } from '../compositor/bitmap';
import { createTestCompositor } from '../compositor/compositor.fixture';
import type { Drawing } from '../drawing/drawing';
import { videoDelay } from './delay-filter';

test('five seconds of a camera in 1080p are kept picture by picture', async () => {
  const compositor = await createTestCompositor();
  const { memory } = compositor;
  const surface = compositor.createSurface(1920, 1080);
  const filter = videoDelay(
    { delay_ms: 5000 },
    { compositor, drawing: {} as Drawing, warn: () => {} },
  );
  const frameMs = 1000 / 30;
  // Each frame has its own grey, from 20 to 219, so one byte of the result tells which frame is
  // shown.
  const greyOf = (frame: number) => 20 + frame;
  for (let frame = 0; frame < 200; frame++) {
    const grey = greyOf(frame) * 0x010101 + 0xff000000;
    const picture = Bitmap.plain(memory, 1920, 1080, grey);
    const moment = { time: 1000 + frame * frameMs, surface: () => surface };
    const shown = filter.apply(picture, moment).content;
    const [seen] = memory.bytes(shown.address + shown.stride * 500 + 4000, 1);
    // 150 frames of 33.3 ms make up the five seconds: frame 170 shows grey 40, which is that of
    // frame 20. Up to frame 150 the first picture stands.
    expect(Math.abs(seen - greyOf(Math.max(0, frame - 150)))).toBeLessThanOrEqual(2);
    picture.release();
  }
  expect(memory.bytesInUse).toBeLessThan(550e6);
  // Nobody sees it any more.
  await eventually(() => expect(memory.bytesInUse).toBeLessThan(30e6));
  filter.close!();
  await compositor.close();
});

test('a delayed picture that found no memory is shown with the next frame', async () => {
  const compositor = await createTestCompositor();
  const filter = videoDelay(
    { delay_ms: 100 },
    { compositor, drawing: {} as Drawing, warn: () => {} },
  );
  const make = (side: number) => Bitmap.plain(compositor.memory, side, side, 0xffffffff);
  const show = (side: number, time: number, picture = make(side)) => {
    const surface = () => compositor.createSurface(side, side);
    return filter.apply(picture, { time, surface }).width;
  };
  // It stands still.
  const first = make(64);
  vi.spyOn(compositor.memory, 'allocate').mockImplementationOnce(() => {
    throw new Error('No memory is left');
  });
  // A failed attempt must not count as stored, because the same unchanged picture comes again and
  // has to be kept then.
  expect(() => show(64, 0, first)).toThrow('No memory');
  expect([show(64, 0, first), show(32, 50)]).toEqual([64, 64]);
  vi.spyOn(compositor, 'createBitmap').mockImplementation((width, height) => {
    if (width === 32) throw new Error('No memory is left');
    return Bitmap.create(compositor.memory, width, height);
  });
  expect(() => show(16, 200)).toThrow('No memory');
  vi.restoreAllMocks();
  // The picture of time 50 was due at 200 but couldn't be unfolded. It is still the one to show at
  // 210, hence 32 and not 64 or 16.
  expect(show(16, 210)).toBe(32);
  filter.close!();
  await compositor.close();
});
