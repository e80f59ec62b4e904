/*
 * Checks that pictures cropped, padded or scrolled by the filters look right although their empty
 * parts are not stored. The tests share one compositor with its surfaces and filters; they put
 * their own filter list on handle 1 and apply it to the same striped source. The first test
 * compares each result with a full-sized drawing of it, and the others look at the memory in use
 * and at an edited crop behind a delay.
 */
import type { Settings } from 'engine/protocol';
import { itemMatrix } from 'util/item-geometry';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Bitmap, type Picture } from '../compositor/bitmap';
import type { Compositor } from '../compositor/compositor';
import { createTestCompositor } from '../compositor/compositor.fixture';
import { unmoved } from '../compositor/layers';
import type { Drawing } from '../drawing/drawing';
import { Surfaces } from '../pictures/surfaces';
import { Filters } from './filters';

let compositor: Compositor;
let filters: Filters;
let surfaces: Surfaces;
/** Fine stripes, and a light border. */
let source: Bitmap;

beforeAll(async () => {
  compositor = await createTestCompositor();
  surfaces = new Surfaces(compositor);
  filters = new Filters(compositor, surfaces, {} as Drawing, () => {});
  const pixels = Uint8Array.from({ length: 200 * 100 * 4 }, (_, at) => {
    // `at` counts bytes, four to a pixel: byte 8080 belongs to pixel 2020, at x 20 and y 10, whose
    // bytes are 20, 20, 200 and 255.
    const [x, y] = [(at >> 2) % 200, Math.floor((at >> 2) / 200)];
    const isBorder = x < 6 || y < 6 || x > 193 || y > 93;
    return isBorder || at % 4 === 3 ? 255 : [x, y * 2, (x >> 2) % 2 ? 200 : 20][at % 4];
  });
  source = Bitmap.from(compositor.memory, 200, 100, pixels);
  source.opaque = true;
});
afterAll(async () => {
  filters.close();
  surfaces.close();
  await compositor.close();
});

const use = (...types: [type: string, settings: Settings][]) =>
  filters.put(
    1,
    types.map(([type, settings], handle) => {
      return { handle, type, name: type, enabled: true, settings };
    }),
  );

function draw(picture: Picture, scale: number, rotation: number): Uint8Array {
  const surface = compositor.createSurface(640, 360);
  const crop = { left: 3, top: 2, right: 5, bottom: 7 };
  const place = { x: 100, y: 20, scaleX: scale, scaleY: scale, rotation, crop };
  compositor.compose(surface, [{ picture, matrix: itemMatrix(place), crop }]);
  const pixels = surface.bitmap.read();
  compositor.releaseSurface(surface);
  return pixels;
}

const pad = (left: number, top: number, right: number, bottom: number): [string, Settings] => [
  'crop_filter',
  { left, top, right, bottom },
];

// Padding turns 200 by 100 into 351 by 203, with the picture at 101, 63. Taking 260 off the right
// then leaves columns 0 to 90, which are empty.
test.each<[string, [string, Settings][]]>([
  ['padded', [pad(-101, -63, -50, -40)]],
  ['padded on one side and cropped on another', [pad(-300, 30, 40, 0)]],
  ['padded, and then cropped', [pad(-101, -63, -50, -40), pad(90, 0, 70, 80)]],
  ['padded, and cropped to nothing', [pad(-101, -63, -50, -40), pad(0, 0, 260, 0)]],
  ['padded and sharpened', [pad(-101, -63, -50, -40), ['sharpness_filter', { sharpness: 0.5 }]]],
  ['padded and moved', [pad(-101, -63, -50, -40), ['scroll_filter', { speed_x: 30 }]]],
  ['moved out', [['scroll_filter', { speed_x: 70, speed_y: -10, loop: false }]]],
])('%s, a picture looks as if its empty parts were drawn', (_, types) => {
  use(...types);
  // Scrolling counts from the first picture it gets, so this call sets the start and the next one
  // shows one second of movement.
  filters.apply(1, '', source, 0);
  const picture = filters.apply(1, '', source, 1000);
  const whole = compositor.createSurface(picture.width, picture.height);
  compositor.compose(whole, [{ picture, matrix: unmoved }], { background: 0 });
  for (const [scale, rotation] of [
    [1, 0],
    [0.7, 0],
    [2.3, 0],
    [0.3, 0],
    [0.11, 0],
    [1.3, 90],
    [1.3, 20],
  ]) {
    const expected = draw(whole.bitmap, scale, rotation);
    const difference = draw(picture, scale, rotation).reduce(
      (most, value, at) => Math.max(most, Math.abs(value - expected[at])),
      0,
    );
    expect(difference, `${scale} ${rotation}`).toBeLessThanOrEqual(2);
  }
  compositor.releaseSurface(whole);
});

test('empty parts take no memory, whatever comes after them', () => {
  const before = compositor.memory.bytesInUse;
  use(
    pad(-8192, -8192, -8192, -8192),
    ['color_filter', { brightness: 0.1 }],
    ['chroma_key_filter', {}],
    ['sharpness_filter', {}],
    ['gpu_delay', { delay_ms: 100 }],
    pad(10, 10, 10, 10),
    ['scroll_filter', { limit_cy: true, cy: 8192 }],
  );
  const { width, height } = filters.apply(1, '', source, 0);
  // 200 and twice 8192 make 16584, limited to 16384, and 10 off both ends leaves 16364. The last
  // filter sets the height. Stored in full at four bytes a pixel, this would take over 500 million
  // bytes.
  expect([width, height]).toEqual([16364, 8192]);
  expect(compositor.memory.bytesInUse - before).toBeLessThan(2e6);
});

test('an edit of a still picture is seen behind a delay', () => {
  const delay: [string, Settings] = ['gpu_delay', { delay_ms: 100 }];
  for (const [time, left] of [
    [0, 10],
    [300, 20],
  ]) {
    // Both cuts add up to 60, so the size stays 140 by 80 and only the content changes. Inside the
    // border a pixel's first byte is its column, so the result must begin with `left`.
    use(pad(left, 10, 60 - left, 10), delay);
    filters.apply(1, '', source, time);
    const { content } = filters.apply(1, '', source, time + 200);
    expect(content.read()[0]).toBe(left);
  }
});
