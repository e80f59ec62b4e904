import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createCanvas } from '@napi-rs/canvas';
import { eventually } from 'test/helpers/eventually';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { context } from './records.fixture';
import { pixelAt, TestStudio } from './studio.fixture';

const red = 0xff0000ff;
const green = 0xff00ff00;
const folder = mkdtempSync(join(tmpdir(), 'pictures-'));
let studio: TestStudio;

beforeAll(async () => {
  studio = await TestStudio.open();
  studio.input(1, 'color_source', { color: red, width: 100, height: 50 });
  studio.input(2, 'color_source', { color: green, width: 100, height: 50 });
});
afterAll(async () => {
  await studio.close();
  rmSync(folder, { recursive: true });
});

test('a canvas shows the scenes of its program, at any depth, and each change of them', async () => {
  studio.scene(10, [{ source: 1 }]);
  studio.scene(11, [
    { source: 10, x: 20, y: 10 },
    { source: 2, x: 200, context: 2 },
  ]);
  studio.program(11);
  const next = await studio.watch();
  const first = await next();
  expect([first.width, first.height]).toEqual([320, 180]);
  expect(pixelAt(first, 19, 10)).toEqual([0, 0, 0]);
  expect(pixelAt(first, 20, 10)).toEqual([255, 0, 0]);
  expect(pixelAt(first, 210, 10), 'an item of another canvas').toEqual([0, 0, 0]);

  // As a mouse leaves it: at its own size it would be blurred there.
  for (const placement of [{ x: 0.5 }, { x: 50.5, rotation: 90 }]) {
    studio.scene(10, [{ source: 1, y: 0.4, ...placement }]);
    const dragged = await next();
    expect([20, 21].map(x => pixelAt(dragged, x, 10))).toEqual([
      [0, 0, 0],
      [255, 0, 0],
    ]);
  }
  studio.scene(10, [{ source: 1 }]);

  studio.input(1, 'color_source', { color: green, width: 100, height: 50 });
  expect(pixelAt(await next(), 20, 10)).toEqual([0, 255, 0]);
  studio.input(1, 'color_source', { color: red, width: 100, height: 50 });
});

test('a scene that is edited for later looks as it will on air', async () => {
  const multiply = 4;
  studio.scene(12, [
    { source: 1, blendingMode: multiply },
    { source: 2, x: 100 },
  ]);
  const state = { name: 'edited', type: 'cut_transition', settings: {}, shown: 12, towards: null };
  studio.put(13, { kind: 'transition', ...state });
  studio.program(13);
  for (const source of [null, 13]) {
    const picture = await (await studio.watch({ source }))();
    expect([20, 120].map(x => pixelAt(picture, x, 20))).toEqual([
      [0, 0, 0],
      [0, 255, 0],
    ]);
  }
});

test('pages of other origins and without the secret get nothing', async () => {
  for (const [secret, origin] of [
    ['wrong', 'http://studio.localhost'],
    ['secret', 'http://127.0.0.1'],
  ]) {
    const socket = studio.connect(secret, origin);
    const failed = new Promise(resolve => socket.on('error', resolve));
    await expect(failed).resolves.toMatchObject({ message: expect.stringContaining('401') });
  }
});

test('a display keeps its margin and marks what is selected', async () => {
  studio.scene(12, [{ source: 1, x: 100, y: 50, selected: true }]);
  const next = await studio.watch({
    source: 12,
    width: 660,
    height: 380,
    paddingSize: 10,
    paddingColor: { r: 10, g: 20, b: 30 },
    drawsUi: true,
  });
  const picture = await next();
  expect([picture.width, picture.height]).toEqual([660, 380]);
  expect(pixelAt(picture, 5, 5)).toEqual([10, 20, 30]);
  expect(pixelAt(picture, 12, 12)).toEqual([0, 0, 0]);
  expect(pixelAt(picture, 250, 140)).toEqual([255, 0, 0]);
  // A handle reaches five pixels of the page to each side of its corner, whatever the canvas's size.
  const [x, y] = [10 + 100 * 2, 10 + 50 * 2];
  expect(pixelAt(picture, x - 5, y - 5)).not.toEqual([0, 0, 0]);
  expect(pixelAt(picture, x - 6, y - 6)).toEqual([0, 0, 0]);
});

test('outputs get each canvas as often as its rate says, apart where items say so', async () => {
  studio.scene(13, [{ source: 1 }, { source: 2, x: 150, streamVisible: false }]);
  studio.program(13, [], true);
  studio.wanted.add('1 stream').add('1 recording');
  await eventually(() => expect(studio.given.length).toBeGreaterThan(20));
  studio.wanted.clear();
  const times = studio.given.filter(({ mode }) => mode === 'stream').map(({ time }) => time);
  for (const [index, time] of times.slice(1).entries()) {
    const frames = (time - times[index]) / (1000 / 30);
    expect(Math.abs(frames - Math.round(frames))).toBeLessThan(1e-6);
  }
  const streamed = await (await studio.watch({ mode: 'stream' }))();
  const recorded = await (await studio.watch({ mode: 'recording' }))();
  expect(pixelAt(streamed, 160, 10)).toEqual([0, 0, 0]);
  expect(pixelAt(recorded, 160, 10)).toEqual([0, 255, 0]);

  const camera = { device: { kind: 'file', path: '' } as const, context: 1, source: null };
  studio.apply({ op: 'put-camera', state: camera });
  await eventually(() => expect(studio.cameraPicture[10 * 320 + 10]).toBeGreaterThan(50));
  expect(studio.cameraPicture[10 * 320 + 160], 'what only the recording shows').toBe(16);
  studio.apply({ op: 'put-camera', state: null });
});

const keepBusy = (milliseconds: number) => {
  const end = performance.now() + milliseconds;
  while (performance.now() < end);
};

test('frames that the engine is too late for are left out, and counted while an output misses them', async () => {
  studio.given.length = 0;
  studio.wanted.add('1 program');
  await eventually(() => expect(studio.given.length).toBeGreaterThan(3));
  const before = studio.skipped;
  const keepLate = async () => {
    keepBusy(200);
    const { length } = studio.given;
    await eventually(() => expect(studio.given.length).toBeGreaterThan(length + 3));
  };
  // The encoder still loads.
  await keepLate();
  expect(studio.skipped).toBe(before);

  studio.hasBegun = true;
  studio.given.splice(0, studio.given.length - 1);
  await keepLate();
  studio.wanted.clear();
  studio.hasBegun = false;
  const [first] = studio.given;
  const due = 1 + (studio.given.at(-1)!.time - first.time) / (1000 / 30);
  const skipped = studio.skipped - before;
  expect(skipped).toBeGreaterThanOrEqual(5);
  expect(Math.round(due)).toBe(studio.given.length + skipped);

  const { frames, skipped: total } = studio;
  keepBusy(200);
  await eventually(() => expect(studio.frames).toBeGreaterThan(frames + 10));
  expect(studio.skipped).toBe(total);
});

test('two canvases have their own size and their own items, also in nested scenes', async () => {
  studio.apply(context(2, 90, 160, 60));
  studio.scene(15, [
    { source: 1, x: 10, y: 10 },
    { source: 2, x: 10, y: 100, context: 2 },
  ]);
  studio.scene(16, [{ source: 15 }, { source: 15, context: 2 }]);
  studio.program(16);
  const wide = await (await studio.watch())();
  const high = await (await studio.watch({ context: 2, width: 90, height: 160 }))();
  expect([pixelAt(wide, 20, 20), pixelAt(wide, 20, 110)]).toEqual([
    [255, 0, 0],
    [0, 0, 0],
  ]);
  expect([pixelAt(high, 20, 20), pixelAt(high, 20, 110)]).toEqual([
    [0, 0, 0],
    [0, 255, 0],
  ]);
  studio.apply({ op: 'drop-context', contextId: 2 });
});

test('a fade takes the sound along, passes the middle and reports its stop, a cut only its stop', async () => {
  const inBoth = { source: 3, x: 200 };
  studio.input(3, 'color_source', { color: 0xffffffff, width: 20, height: 20 });
  studio.scene(21, [{ source: 1 }, inBoth]);
  studio.scene(22, [{ source: 2 }, inBoth]);
  const transition = (type: string, durationMs: number, run: number, orderedAt?: number) => {
    const towards = { source: 22, durationMs, run };
    const state = { kind: 'transition', name: 'transition', type, settings: {} } as const;
    studio.put(20, { ...state, shown: 21, towards }, orderedAt);
  };
  const stops = () =>
    studio.reports.flatMap(report => (report.report === 'transition-stopped' ? report.run : []));
  studio.program(20);
  const next = await studio.watch();
  transition('fade_transition', 1500, 1);
  const seen: number[][] = [];
  do seen.push(pixelAt(await next(), 10, 10));
  while (seen.at(-1)![1] < 255);
  expect(seen.length).toBeGreaterThan(5);
  for (const [r, g] of seen.slice(1)) expect(Math.abs(r + g - 255)).toBeLessThan(4);
  await eventually(() => expect(stops()).toEqual([1]));
  const takeShares = () =>
    studio.shares
      .splice(0)
      .filter(({ size }) => size > 0)
      .map(all => [1, 2, 3].map(id => all.get(id)));
  const shares = takeShares();
  expect([shares[0], shares.at(-1)]).toEqual([
    [1, 0, undefined],
    [0, 1, undefined],
  ]);
  expect(new Set(shares.map(([, share]) => share)).size).toBeGreaterThan(5);
  transition('cut_transition', 2_000_000_000, 2);
  await eventually(() => expect(stops()).toEqual([1, 2]));

  // Of an order that the engine has read late, the sound doesn't wait for the picture.
  takeShares();
  transition('fade_transition', 300, 3, performance.now() - 1000);
  await eventually(() => expect(stops()).toEqual([1, 2, 3]));
  expect(new Set(takeShares().map(String))).toEqual(new Set(['0,1,']));
});

test('picture files are decoded when they are shown; a broken one is empty and says so', async () => {
  const canvas = createCanvas(40, 20);
  const context = canvas.getContext('2d');
  context.fillStyle = '#00f';
  context.fillRect(0, 0, 40, 20);
  const good = join(folder, 'a:good.png');
  const broken = join(folder, 'broken.png');
  writeFileSync(good, canvas.toBuffer('image/png'));
  writeFileSync(broken, 'no picture');
  studio.input(30, 'image_source', { file: good });
  studio.input(31, 'image_source', { file: broken });
  await eventually(() => expect(studio.sizeOf(30)).toMatchObject({ width: 40, height: 20 }));
  studio.scene(14, [{ source: 31 }, { source: 30, x: 5, y: 5 }]);
  studio.program(14);
  const next = await studio.watch();
  await eventually(async () => expect(pixelAt(await next(), 6, 6)).toEqual([0, 0, 255]));
  const lines = () => studio.reports.filter(report => report.report === 'log');
  await eventually(() => expect(lines()).toHaveLength(1));
  expect(lines()[0]).toMatchObject({ message: expect.stringMatching(/^.*broken\.png.*$/) });
});

test('text is as large as it is written, or exactly as large as it must be', async () => {
  const font = { face: 'DejaVu Sans', size: 40, flags: 0 };
  studio.input(40, 'text_gdiplus', { text: 'Wide text', font });
  studio.input(41, 'text_gdiplus', { text: 'Wide text\nand more', font });
  studio.input(42, 'text_gdiplus', {
    text: 'a',
    font,
    extents: true,
    extents_cx: 77,
    extents_cy: 33,
  });
  studio.input(43, 'text_gdiplus', { text: undefined, font });
  const file = join(folder, 'text.txt');
  writeFileSync(file, 'one');
  studio.input(44, 'text_gdiplus', { read_from_file: true, file, font });
  await eventually(() => expect(studio.sizeOf(44)?.width).toBeGreaterThan(0));
  const [one, two] = [studio.sizeOf(40)!, studio.sizeOf(41)!];
  expect(two.height).toBe(one.height * 2);
  expect(studio.sizeOf(42)).toMatchObject({ width: 77, height: 33 });
  expect(studio.sizeOf(43)).toMatchObject({ width: 0, height: 0 });

  const { width } = studio.sizeOf(44)!;
  writeFileSync(file, 'one and two');
  await eventually(() => expect(studio.sizeOf(44)!.width).toBeGreaterThan(width * 2));

  studio.input(46, 'text_gdiplus', { text: 'Wide text', font, custom_font: join(folder, 'gone') });
  await eventually(() => expect(studio.sizeOf(46)).toEqual({ ...one, handle: 46 }));

  for (const text of ['1', '2', '3']) {
    studio.input(45, 'text_gdiplus', { text, custom_font: file });
    await eventually(() => expect(studio.sizeOf(45)).toMatchObject({ width: 0, height: 0 }));
  }
  const complaints = JSON.stringify(studio.reports).match(/no usable font/g);
  expect(complaints).toHaveLength(1);
});
