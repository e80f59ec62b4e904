/*
 * Runs picture filters inside a whole test studio and reads pixels from the pictures it sends. The
 * test files are drawn into a temporary folder while the module loads, since the table of cases
 * needs their paths before any hook runs. The tests share one studio and depend on scene 10, which
 * shows input 1, being on the program; a test that switches away has to switch back. As edits take
 * effect some pictures later, most checks are repeated until they hold.
 */
import { copyFileSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createCanvas } from '@napi-rs/canvas';
import type { Settings } from 'engine/protocol';
import { eventually } from 'test/helpers/eventually';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { pixelAt, type SentPicture, TestStudio } from '../pictures/studio.fixture';

const folder = mkdtempSync(join(tmpdir(), 'filters-'));
let studio: TestStudio;
let next: () => Promise<SentPicture>;

/** Four stripes of 40 x 80 pixels. */
const stripes = draw('stripes.png', 160, 80, (context, x, y) => {
  for (const [index, colour] of ['#00ff00', '#ff0000', '#8080ff', '#202020'].entries()) {
    context.fillStyle = colour;
    context.fillRect(x + index * 40, y, 40, 80);
  }
});

/**
 * A function declaration, so that the constants above it can already call it; `folder` has to be
 * set before the first call.
 */
function draw(
  name: string,
  width: number,
  height: number,
  paint: (context: ReturnType<ReturnType<typeof createCanvas>['getContext']>, x: 0, y: 0) => void,
): string {
  const canvas = createCanvas(width, height);
  paint(canvas.getContext('2d'), 0, 0);
  const file = join(folder, name);
  writeFileSync(file, canvas.toBuffer('image/png'));
  return file;
}

/** Swaps red and blue. */
const drawSwap = (width: number, height: number, side: number) =>
  draw(`swap ${width}.png`, width, height, context => {
    const picture = context.createImageData(width, height);
    for (let at = 0; at < width * height; at++) {
      const [x, y] = [at % width, Math.floor(at / width)];
      // The tile gives blue, the row in it green and the column red; they are written in reverse
      // order. In the strip of 32 tiles, the pixel at 40, 5 is in tile 1 with red 8 and green 5,
      // and gets 1, 5, 8 scaled to 8, 41, 66.
      const blue = Math.floor(x / side) + Math.floor(y / side) * (width / side);
      const colour = [blue, y % side, x % side].map(value => (value * 255) / (side - 1));
      picture.data.set([...colour.map(Math.round), 255], at * 4);
    }
    context.putImageData(picture, 0, 0);
  });

/**
 * The right half stays transparent, so as an alpha mask this keeps the green and red stripes and
 * hides the other two.
 */
const leftHalf = draw('left.png', 160, 80, context => {
  context.fillStyle = '#fff';
  context.fillRect(0, 0, 80, 80);
});

beforeAll(async () => {
  studio = await TestStudio.open();
  studio.scene(10, [{ source: 1 }]);
  studio.program(10);
  next = await studio.watch();
});
afterAll(async () => {
  await studio.close();
  rmSync(folder, { recursive: true });
});

const green = [0, 255, 0];
const red = [255, 0, 0];
const violet = [128, 128, 255];
const grey = [32, 32, 32];
const none = [0, 0, 0];

// Each row has a filter type, its settings and the colours expected in the middle of the four
// places, where `none` is the black behind an empty part. Multiplying the stripes by themselves,
// for example, turns 128 into 128 * 128 / 255 = 64 and 32 into 4. Without saturation, green
// becomes its share of the light, 0.7152 * 255 = 182.
test.each<[string, Settings, number[][]]>([
  ...[drawSwap(1024, 32, 32), drawSwap(512, 512, 64)].map(
    (image_path): [string, Settings, number[][]] => [
      'clut_filter',
      { image_path, clut_amount: 1 },
      [green, [0, 0, 255], [255, 128, 128], grey],
    ],
  ),
  ['color_filter', { saturation: -1 }, [[182, 182, 182], [54, 54, 54], [137, 137, 137], grey]],
  [
    'color_filter',
    { brightness: 0.25 },
    [
      [64, 255, 64],
      [255, 64, 64],
      [192, 192, 255],
      [96, 96, 96],
    ],
  ],
  ['color_filter', { hue_shift: 180 }, [[255, 110, 255], [0, 108, 108], [146, 146, 19], grey]],
  [
    'color_filter',
    { opacity: 0.5 },
    [
      [0, 128, 0],
      [128, 0, 0],
      [64, 64, 128],
      [16, 16, 16],
    ],
  ],
  [
    'chroma_key_filter',
    { key_color_type: 'green', similarity: 300, smoothness: 50 },
    [none, red, violet, grey],
  ],
  [
    'color_key_filter',
    { key_color_type: 'red', similarity: 100, smoothness: 50 },
    [green, none, violet, grey],
  ],
  ['mask_filter', { type: 'alpha_mask', image_path: leftHalf }, [green, red, none, none]],
  [
    'mask_filter',
    { type: 'alpha_mask', image_path: leftHalf, color: 0xff0080ff },
    [[0, 128, 0], red, none, none],
  ],
  ['mask_filter', { type: 'color_mask', image_path: leftHalf }, [green, red, none, none]],
  [
    'mask_filter',
    { type: 'multiply', image_path: stripes },
    [green, red, [64, 64, 255], [4, 4, 4]],
  ],
  ['scroll_filter', { speed_x: 0, speed_y: 0, limit_cx: true, cx: 80 }, [green, red, none, none]],
  ['scroll_filter', { speed_y: 500, loop: false }, [none, none, none, none]],
  ['gpu_delay', { delay_ms: 100 }, [green, red, violet, grey]],
  ['async_delay_filter', { delay_ms: 100 }, [green, red, violet, grey]],
  ['sharpness_filter', { sharpness: 0.5 }, [green, red, violet, grey]],
  ['crop_filter', { relative: true, left: 40 }, [red, violet, grey, none]],
  ['crop_filter', { relative: true, left: -40, right: 80 }, [none, green, red, none]],
  ['crop_filter', { relative: false, left: -80, width: 120 }, [none, none, green, none]],
  ['crop_filter', { relative: false, left: 80, width: 40 }, [violet, none, none, none]],
])('%s %o', async (type, settings, expected) => {
  // A new handle makes each case a new filter. With the same one it would count as an edit, and
  // the filter of the case before could go on while a file is read.
  const filter = { handle: Math.random(), type, name: type, enabled: true, settings };
  studio.input(1, 'image_source', { file: stripes }, { filters: [filter] });
  // The first pictures may still show the case before, or a filter whose file isn't read yet.
  await eventually(async () => {
    const picture = await next();
    const seen = [20, 60, 100, 140].map(x => pixelAt(picture, x, 40));
    // The largest difference over all stripes and channels, so one wrong channel is enough to
    // fail.
    const furthest = Math.max(
      ...seen.flatMap((pixel, stripe) =>
        pixel.map((value, index) => Math.abs(value - expected[stripe][index])),
      ),
    );
    expect(furthest, JSON.stringify(seen)).toBeLessThanOrEqual(3);
  });
});

test('a mask hides from the first picture on, also while it is edited, and comes with its file', async () => {
  // The filter's handle follows from the input's, so calling this again for the same input is an
  // edit of the same filter.
  const mask = (handle: number, image_path: string, opacity = 1) => {
    const settings = { type: 'alpha_mask', image_path, opacity };
    const filter = {
      handle: handle + 50,
      type: 'mask_filter',
      name: 'mask',
      enabled: true,
      settings,
    };
    const plain = { color: 0xff00ff00, width: 160, height: 80 };
    studio.input(handle, 'color_source', plain, { filters: [filter] });
  };
  const greenAt = (picture: SentPicture, x: number) => pixelAt(picture, x, 40)[1];
  studio.program(null);
  // Waits for black, so that the green seen later can only come from the masked input.
  while (greenAt(await next(), 20) > 0);
  mask(2, leftHalf);
  studio.scene(11, [{ source: 2 }]);
  studio.program(11);
  let picture = await next();
  // The right side is checked in each picture until the left one appears: it must not flash up
  // while the mask is being read.
  for (; greenAt(picture, 20) < 250; picture = await next()) {
    expect(greenAt(picture, 120)).toBe(0);
  }
  expect(greenAt(picture, 120)).toBe(0);
  // Each opacity differs from the last, so every round makes a new filter that reads its file
  // again. The lowest is 0.7, which leaves the left side at about 178, still above 150.
  for (let edit = 1; edit <= 30; edit++) {
    mask(2, leftHalf, 1 - edit / 100);
    picture = await next();
    expect([greenAt(picture, 20) > 150, greenAt(picture, 120)]).toEqual([true, 0]);
  }

  // The file doesn't exist yet. Once reading it has failed the input is shown without a mask, and
  // when the file appears the mask has to work without another edit.
  const late = join(folder, 'late.png');
  mask(3, late);
  studio.scene(12, [{ source: 3 }]);
  studio.program(12);
  await eventually(async () => expect(greenAt(await next(), 120)).toBe(255));
  copyFileSync(leftHalf, late);
  await eventually(async () => expect(greenAt(await next(), 120)).toBe(0));
  // The tests below look at input 1, which is in scene 10.
  studio.program(10);
});

test('a mask and its colour leave empty parts of a picture empty', async () => {
  // The stripes are opaque everywhere, so the mask itself hides nothing. White takes on the tint
  // 255, 128, 0, while the transparent right half must not be filled with it.
  const settings = { type: 'alpha_mask', image_path: stripes, color: 0xff0080ff };
  const filter = { handle: 60, type: 'mask_filter', name: 'mask', enabled: true, settings };
  studio.input(1, 'image_source', { file: leftHalf }, { filters: [filter] });
  await eventually(async () => {
    const picture = await next();
    expect([20, 140].map(x => pixelAt(picture, x, 40))).toEqual([[255, 128, 0], none]);
  });
});

test('the studio hears of the size after the filters', async () => {
  const filter = (type: string, settings: Settings, handle: number) => ({
    ...{ handle, type, name: type, enabled: true, settings },
  });
  // The order counts: 160 x 80 is first scaled to 320 x 160, then cropped to 320 - 20 = 300 by 160
  // + 30 - 10 = 180.
  const filters = [
    filter('scale_filter', { resolution: '320x160' }, 51),
    filter('crop_filter', { relative: true, left: 20, top: -30, bottom: 10 }, 52),
  ];
  studio.input(1, 'image_source', { file: stripes }, { filters });
  await eventually(() => expect(studio.sizeOf(1)).toMatchObject({ width: 300, height: 180 }));
  // Taking the filters away has to report the plain size again.
  studio.input(1, 'image_source', { file: stripes });
  await eventually(() => expect(studio.sizeOf(1)).toMatchObject({ width: 160, height: 80 }));
});
