import { afterAll, beforeAll, expect, test } from 'vitest';
import { Bitmap } from '../compositor/bitmap';
import type { Compositor } from '../compositor/compositor';
import { createTestCompositor } from '../compositor/compositor.fixture';
import { transitionLayers } from './transition-layers';

const red = 0xff0000ff;
const blue = 0xffff0000;
const size = { width: 120, height: 60 };
let compositor: Compositor;

beforeAll(async () => {
  compositor = await createTestCompositor(1);
});
afterAll(() => compositor.close());

/** Red and blue at the left, right, upper and lower middle, in tenths. */
test.each([
  ['fade_transition', {}, 0.3, '73 73 73 73'],
  ['fade_to_color_transition', { color: 0xff000000, switch_point: 50 }, 0.25, '50 50 50 50'],
  ['fade_to_color_transition', { color: 0xff000000, switch_point: 50 }, 0.5, '00 00 00 00'],
  ['fade_to_color_transition', { color: 0xff000000, switch_point: 50 }, 0.75, '05 05 05 05'],
  ['swipe_transition', { direction: 'left' }, 0.4, 'a0 0a a0 a0'],
  ['swipe_transition', { direction: 'down' }, 0.4, 'a0 a0 0a a0'],
  ['slide_transition', { direction: 'right' }, 0.4, '0a a0 a0 a0'],
  ['slide_transition', { direction: 'up' }, 0.4, 'a0 a0 a0 0a'],
  ['wipe_transition', { direction: 'left' }, 0.4, 'a0 0a a0 a0'],
  ['wipe_transition', { direction: 'right' }, 0.4, '0a a0 a0 a0'],
  ['wipe_transition', { direction: 'down' }, 0.4, 'a0 a0 0a a0'],
  ['wipe_transition', { direction: 'up' }, 0.4, 'a0 a0 a0 0a'],
  ['shuffle_transition', {}, 0.3, '73 73 73 73'],
  ['obs_stinger_transition', {}, 0.3, '0a 0a 0a 0a'],
])('%s %o at %f', (type, settings, progress, expected) => {
  const plain = (colour: number) =>
    Bitmap.plain(compositor.memory, size.width, size.height, colour);
  // Smaller than the canvas, and of another shape.
  const film = { picture: Bitmap.plain(compositor.memory, 40, 40, blue), isPastChange: false };
  const moment = { from: plain(red), to: plain(blue), film, progress, settings, plain };
  const surface = compositor.createSurface(size.width, size.height);
  compositor.compose(surface, transitionLayers(type, { ...moment, ...size }));
  const pixels = surface.bitmap.read();
  const places = [
    [10, 30],
    [110, 30],
    [60, 5],
    [60, 55],
  ];
  const shares = places.map(([x, y]) => {
    const at = (y * size.width + x) * 4;
    const tenths = (value: number) => Math.floor((value / 255) * 10 + 0.5).toString(16);
    return tenths(pixels[at]) + tenths(pixels[at + 2]);
  });
  expect(shares.join(' ')).toBe(expected);
});
