import { eventually } from 'test/helpers/eventually';
import { sleep } from 'util/time';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import type { Change } from '../protocol';
import {
  addItems,
  createSources,
  FaderFactory,
  FilterFactory,
  Global,
  InputFactory,
  NodeObs,
  SceneFactory,
  type SourceReport,
  TransitionFactory,
  type TransitionReport,
  VideoFactory,
} from '.';
import { inputs } from './input';
import { journal } from './journal';

afterEach(() => {
  for (let channel = 0; channel < 6; channel++) Global.setOutputSource(channel, null);
});

test('a released name can be taken at once, while what was on show stays', () => {
  const old = InputFactory.create('color_source', 'colour', { width: 100, height: 50 });
  const scene = SceneFactory.create('scene');
  const item = scene.add(old);
  NodeObs.OBS_content_createSourcePreviewDisplay('0', 'colour', 'display');
  NodeObs.OBS_content_resizeDisplay('display', 100, 100);

  InputFactory.fromName('colour')!.release();
  expect(InputFactory.fromName('colour')).toBeNull();
  const next = InputFactory.create('color_source', 'colour', { width: 100, height: 100 });

  expect(InputFactory.fromName('colour')).toBe(next);
  expect(item.source).toBe(old);
  expect(NodeObs.OBS_content_getDisplayPreviewSize('display')).toEqual({ width: 100, height: 50 });
  old.release();
  expect(InputFactory.fromName('colour')).toBe(next);
});

test('a scene is an input of the same name, and can lie in another scene', () => {
  const inner = SceneFactory.create('inner');
  const input = InputFactory.fromName('inner')!;
  expect(input).toBe(inner.sceneInput);
  expect(input).toMatchObject({ id: 'scene', audioMixers: 0, outputFlags: 1, configurable: false });

  const outer = SceneFactory.create('outer');
  expect(outer.add(inner).source).toBe(input);
  input.release();
  expect(SceneFactory.fromName('inner')).toBeNull();
});

test('an attached filter outlives the handle that created it', () => {
  const input = InputFactory.create('image_source', 'filtered');
  for (const name of ['first', 'second', 'third']) {
    const filter = FilterFactory.create('color_filter', name, { gamma: 1 });
    input.addFilter(filter);
    filter.release();
  }
  input.setFilterOrder(input.findFilter('third')!, 0);
  input.setFilterOrder(input.findFilter('first')!, 0);
  expect(input.filters.map(filter => filter.name)).toEqual(['first', 'third', 'second']);

  const third = input.findFilter('third')!;
  third.update({ contrast: 2 });
  expect(third.settings).toMatchObject({ gamma: 1, contrast: 2, brightness: 0 });
  input.removeFilter(third);
  expect(input.findFilter('third')).toBeNull();
});

test('items are ordered from the bottom, but moved by their place from the top', () => {
  const scene = SceneFactory.create('order');
  const [a, b, c] = addItems(
    scene,
    ['a', 'b', 'c'].map(sourceId => ({ name: sourceId, sourceId, x: 5, scaleX: null })),
  );
  expect(a).toMatchObject({ position: { x: 5, y: 0 }, scale: { x: 1, y: 1 }, visible: true });

  scene.moveItem(2, 0);
  expect(scene.listItems()).toEqual([b, c, a]);
  scene.moveItem(0, 1);
  expect(scene.listItems()).toEqual([b, a, c]);
  scene.moveItem(7, 0);
  expect(scene.listItems()).toEqual([b, a, c]);

  const copy = scene.copyAs('copy', 1);
  b.position = { x: 99, y: 99 };
  c.remove();
  expect(copy.listItems().map(item => item.position.x)).toEqual([5, 5, 5]);
  expect(scene.findItem(c.id)).toBeNull();
});

test('any copy of a video context stands for it', () => {
  const horizontal = VideoFactory.create();
  const vertical = VideoFactory.create();
  expect(Object.keys(vertical)).toEqual(['contextId']);

  vertical.video = { ...vertical.video, baseWidth: '720' as unknown as number, baseHeight: 1280 };
  expect(vertical.video).toMatchObject({ baseWidth: 720, baseHeight: 1280 });
  vertical.video = { baseWidth: 0, fpsDen: Number.NaN };
  expect(vertical.video).toMatchObject({ baseWidth: 720, fpsDen: 1 });

  const item = SceneFactory.create('canvases').add(null);
  expect(item.video).toBe(horizontal);
  item.video = JSON.parse(JSON.stringify(vertical));
  expect(item.video).toBe(vertical);
  item.video = undefined;
  expect(item.video).toBe(vertical);

  NodeObs.OBS_content_createDisplay('0', 'editor', 0, false, { ...vertical });
  NodeObs.OBS_content_resizeDisplay('editor', 1300, 1300);
  NodeObs.OBS_content_setPaddingSize('editor', 10);
  expect(NodeObs.OBS_content_getDisplayPreviewOffset('editor')).toEqual({ x: 290, y: 10 });
  NodeObs.OBS_content_resizeDisplay('editor', 0, 0);
  expect(NodeObs.OBS_content_getDisplayPreviewSize('editor')).toEqual({ width: 0, height: 0 });
  vertical.destroy();
  horizontal.destroy();
  expect(vertical.video.baseWidth).toBeGreaterThan(0);
});

test('settings are plain copies over the defaults, and no value brings the default back', () => {
  const written = { text: 'Hello', display: 'stray', font: { face: 'Roboto', size: 20 } };
  const input = InputFactory.create('text_gdiplus', 'text', written);
  written.font.size = 99;
  (input.settings.font as { size: number }).size = 98;
  expect(input.settings).toMatchObject({
    text: 'Hello',
    display: 'stray',
    font: { face: 'Roboto', size: 20 },
    color: 0xffffffff,
  });
  input.update({ text: undefined, font: null, custom_font: null });
  expect(input.settings).toMatchObject({ text: '', font: { face: 'Arial' } });
  expect(input.properties!.get('text')!.value).toBe('');
});

test('what a source type cannot be is refused alone or left out of a batch', () => {
  expect(() => InputFactory.create('vlc_source', 'refused')).toThrow('vlc_source');
  const created = createSources([
    { name: 'unknown', type: 'ovrstream_dc_source' },
    {
      name: 'camera',
      type: 'dshow_input',
      settings: { audio_device_id: 'usb' },
      muted: true,
      volume: 0.5,
      syncOffset: { sec: -1, nsec: -500_000_000 },
      filters: [
        { name: 'face', type: 'face_mask_filter', settings: {} },
        { name: 'key', type: 'chroma_key_filter', settings: { similarity: 1 }, enabled: false },
      ],
    },
  ]);
  expect(created).toHaveLength(1);
  expect(created[0]).toMatchObject({ name: 'camera', muted: true, volume: 0.5, audioMixers: 255 });
  expect(created[0].filters.map(({ name, enabled }) => [name, enabled])).toEqual([['key', false]]);
});

test('a camera has sound only while it names a device, and the studio hears of each change', async () => {
  const flags: number[] = [];
  NodeObs.RegisterSourceCallback(reports =>
    flags.push(...reports.filter(({ name }) => name === 'webcam').map(({ flags }) => flags & 2)),
  );
  const camera = InputFactory.create('dshow_input', 'webcam');
  expect([camera.outputFlags & 2, camera.audioMixers]).toEqual([0, 0]);
  camera.update({ audio_device_id: 'usb' });
  expect(camera.audioMixers).toBe(255);
  camera.update({ audio_device_id: '' });
  await eventually(() => expect(flags).toEqual([2, 0]));
  NodeObs.RemoveSourceCallback();
});

test('the position, the multiplier and the decibels of a fader agree', () => {
  const input = InputFactory.create('ffmpeg_source', 'media');
  const fader = FaderFactory.create(1);
  fader.attach(input);
  expect(fader).toMatchObject({ deflection: 1, mul: 1, db: 0 });
  fader.deflection = 0.5;
  expect(input.volume).toBe(fader.mul);
  expect(fader.db).toBeCloseTo(20 * Math.log10(fader.mul));
  fader.deflection = 0;
  expect(fader).toMatchObject({ deflection: 0, mul: 0, db: -100 });
  fader.mul = 3;
  expect(fader).toMatchObject({ deflection: 1, mul: 3 });
});

test('each run of a transition ends in one stop, on a later turn', async () => {
  const stops: string[] = [];
  NodeObs.RegisterTransitionCallback((reports: TransitionReport[]) => {
    for (const { id, event } of reports) stops.push(`${id} ${event}`);
  });
  const scene = SceneFactory.create('from');
  const target = SceneFactory.create('to');

  const temporary = TransitionFactory.create('cut_transition', 'temporary');
  temporary.showNow(scene);
  Global.setOutputSource(0, temporary);
  temporary.release();
  expect(Global.outputObjectOn(0)!.shownObject).toBe(scene.sceneInput);

  expect(TransitionFactory.create('an unknown type', 'unknown').id).toBe('cut_transition');
  const fade = TransitionFactory.create('fade_transition', 'fade');
  fade.showNow(scene);
  fade.startTowards(target, 2_000_000_000);
  fade.startTowards(scene, 0);
  expect(fade.shownObject).toBe(target.sceneInput);
  expect(stops).toEqual([]);
  await eventually(() => expect(stops).toEqual(['fade stop']));
  expect(fade.shownObject).toBe(scene.sceneInput);

  fade.startTowards(target, 1000);
  fade.release();
  const successor = TransitionFactory.create('fade_transition', 'fade');
  successor.startTowards(target, 50);
  await eventually(() => expect(successor.shownObject).toBe(target.sceneInput));
  await eventually(() => expect(stops).toEqual(['fade stop', 'fade stop']));
  await sleep(20);
  expect(stops).toHaveLength(2);
  NodeObs.RemoveTransitionCallback();
});

test('the studio hears of a size that settings change, but not during the call', async () => {
  for (const input of [...inputs.values()]) input.release();
  const reports: SourceReport[] = [];
  NodeObs.RegisterSourceCallback(batch => reports.push(...batch));
  const page = InputFactory.create('browser_source', 'page');
  expect(page).toMatchObject({ width: 800, height: 600 });
  page.update({ width: 400 });
  expect(reports).toEqual([]);
  await eventually(() =>
    expect(reports).toEqual([{ name: 'page', width: 400, height: 600, flags: 3 }]),
  );
  page.release();
  page.update({ width: 300 });

  SceneFactory.create('as large as the canvas');
  const canvas = VideoFactory.create();
  canvas.video = { baseWidth: 1280, baseHeight: 720 };
  canvas.video = { outputWidth: 640 };
  await eventually(() =>
    expect(reports.slice(1)).toEqual([
      { name: 'as large as the canvas', width: 1280, height: 720, flags: 1 },
    ]),
  );
  canvas.destroy();
  NodeObs.RemoveSourceCallback();
});

test('the engine hears of what has changed in a scene, not of all the rest', () => {
  const scene = SceneFactory.create('crowded');
  const created = Array.from({ length: 5 }, (_, index) =>
    InputFactory.create('color_source', `colour ${index}`, {}),
  );
  const items = created.map(input => scene.add(input));
  const batches: Change[][] = [];
  journal.connect(changes => batches.push(changes));
  onTestFinished(() => journal.disconnect());
  const changesOf = (change: () => void) => {
    journal.flush();
    batches.length = 0;
    change();
    journal.flush();
    return batches.flat().map(({ op }) => op);
  };
  const move = () => {
    for (const x of [1, 2, 3]) items[0].position = { x, y: 0 };
  };
  expect(changesOf(move)).toEqual(['put-item']);
  expect(batches[0][0]).toMatchObject({ item: { id: items[0].id, x: 3 } });

  const removed = changesOf(() => {
    move();
    for (const [index, item] of items.slice(0, 3).entries()) {
      item.remove();
      created[index].release();
    }
  });
  expect(removed.sort()).toEqual(['drop-source', 'drop-source', 'drop-source', 'put-source']);
  scene.release();
  for (const input of created.slice(3)) input.release();
});
