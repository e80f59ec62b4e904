import type { SceneItem } from 'services/scenes';
import { type Studio, startStudio } from 'services/scenes/studio.fixture';
import { beforeAll, expect, test, vi } from 'vitest';
import type { Source } from './index';

let studio: Studio;

beforeAll(async () => {
  studio = await startStudio();
});

const create = (...args: Parameters<Studio['sources']['createSource']>) =>
  studio.sources.createSource(...args)!;

test('a source has what its type needs, and what the user has chosen', () => {
  const browser = create('Page', 'browser_source');
  expect(browser.sourceId).toMatch(/^browser_source_[\da-f-]{36}$/);
  expect(browser.getSettings()).toMatchObject({
    shutdown: true,
    url: expect.stringMatching(/^http.*\/browser-source$/),
  });
  const settings = { url: 'https://a.example', shutdown: false };
  expect(create('Page', 'browser_source', settings).getSettings()).toMatchObject(settings);
  expect(create('Hello', 'text_gdiplus').getSettings().text).toBe('Hello');
  expect(browser).toMatchObject({ name: 'Page', audio: true, video: true, configurable: true });

  const interlaced = { deinterlaceMode: 7, deinterlaceFieldOrder: 1 };
  const clip = create('Clip', 'ffmpeg_source', {}, interlaced);
  expect(clip).toMatchObject(interlaced);
  expect(clip.getObsInput()).toMatchObject(interlaced);

  const error = vi.spyOn(console, 'error').mockReturnValue();
  expect(studio.sources.createSource('Nothing', 'ndi_source')).toBeNull();
  expect(error).toHaveBeenCalledOnce();
  error.mockRestore();
});

test('the record follows what the engine reports', async () => {
  const source = create('Block', 'color_source', { width: 10, height: 20 });
  const updates: number[] = [];
  const subscription = studio.sources.sourceUpdated.subscribe(({ width }) => updates.push(width));
  source.updateSettings({ width: 30 });
  await new Promise(resolve => setImmediate(resolve));
  expect([source.width, source.height]).toEqual([30, 20]);
  expect(updates).toEqual([10, 30]);

  const report = { name: source.sourceId, width: 30, height: 20, flags: 1 };
  studio.sources.handleSourceCallback([report, { ...report, name: 'gone' }]);
  studio.sources.handleSourceCallback([{ ...report, flags: 1 | 4 }]);
  expect([source.async, updates.length]).toEqual([false, 2]);
  studio.sources.handleSourceCallback([{ ...report, flags: 1 | 2 | 4 }]);
  expect([source.async, source.audio, updates.length]).toEqual([true, true, 3]);
  subscription.unsubscribe();
});

test('a new capture begins no larger than its canvas, and keeps its scale from then on', () => {
  const { scenes, sources } = studio;
  const scene = scenes.createScene('Captures');
  const covers = (item: SceneItem, width: number, height: number, standsIn?: true) => {
    sources.handleSourceCallback([{ name: item.sourceId, width, height, flags: 1, standsIn }]);
    const area = item.getBoundingRect();
    return [area.x, area.y, area.width, area.height].map(Math.round);
  };
  const add = (type: string) => scene.createAndAddSource('Capture', type, {});

  const game = add('game_capture');
  expect(covers(game, 1920, 1080, true)).toEqual([0, 0, 1920, 1080]);
  expect(covers(game, 2560, 1080)).toEqual([0, 135, 1920, 810]);
  expect(covers(game, 1280, 1080)).toEqual([0, 135, 960, 810]);

  const screen = add('screen_capture');
  const upright = scene.addSource(screen.sourceId, { display: 'vertical' });
  const moved = scene.addSource(screen.sourceId);
  moved.setTransform({ position: { x: 5 } });
  covers(screen, 1920, 1080, true);
  screen.source.updateSettings({ capture_source_list: 'window:1' });
  expect(covers(screen, 400, 300)).toEqual([0, 0, 400, 300]);
  screen.source.updateSettings({ capture_source_list: 'monitor:1' });
  expect(covers(screen, 3840, 2160)).toEqual([0, 0, 1920, 1080]);
  expect(covers(upright, 3840, 2160)).toEqual([0, 438, 720, 405]);
  expect(covers(moved, 3840, 2160)).toEqual([5, 0, 3840, 2160]);
});

test('a first picture that is as large as what stood in for it is the first all the same', async () => {
  const scene = studio.scenes.createScene('Games');
  const [fresh, loaded] = ['Fresh', 'Loaded'].map(name =>
    scene.createAndAddSource(name, 'game_capture', {}),
  );
  studio.sources.newCaptures.delete(loaded.sourceId);
  const show = async (width: number, height: number, isReal = true) => {
    for (const item of [fresh, loaded])
      item.getObsInput().takeReport({ width, height, lastSize: isReal ? { width, height } : null });
    await new Promise(resolve => setImmediate(resolve));
  };
  await show(1920, 1080, false);
  loaded.fillBox({ area: { size: { x: 960, y: 540 }, filling: 'fit' } }, loaded);
  await show(1920, 1080);
  await show(2560, 1440);
  expect([fresh, loaded].map(item => item.getBoundingRect().width)).toEqual([2560, 1280]);
});

test('what is muted by force stays so, and remembers what the user wants', () => {
  const source = create('Page', 'browser_source');
  const isMuted = () => [source.muted, source.getObsInput().muted];
  source.setForceMuted(true);
  studio.sources.setMuted(source.sourceId, false);
  expect(isMuted()).toEqual([false, true]);
  source.setForceMuted(false);
  expect(isMuted()).toEqual([false, false]);
  studio.sources.setMuted(source.sourceId, true);
  source.setForceMuted(false);
  expect(isMuted()).toEqual([true, true]);
});

test('a duplicate shares everything but the backup of its media', () => {
  const source = create(
    'Page',
    'browser_source',
    { css: 'a {}' },
    {
      propertiesManager: 'widget',
      propertiesManagerSettings: { widgetType: 3, mediaBackup: { localId: 'a' } },
    },
  );
  const copy = source.duplicate('copy')!;
  expect(copy.getModel()).toMatchObject({
    sourceId: 'copy',
    name: 'Page',
    propertiesManagerType: 'widget',
    propertiesManagerSettings: { widgetType: 3 },
  });
  expect(copy.propertiesManagerSettings).not.toHaveProperty('mediaBackup');
  expect(copy.getSettings()).toEqual(source.getSettings());

  copy.setPropertiesManagerSettings({ more: 1 });
  expect(copy.propertiesManagerSettings).toEqual({ widgetType: 3, more: 1 });
  copy.remove();
  studio.sources.updatePropertiesManagerSettingsInStore('copy', {}); // comes too late
  expect(studio.sources.views.getSource('copy')).toBeNull();
  expect(() => copy.getSettings()).toThrow('on destroyed object "Source["copy"]"');
  expect(() => studio.sources.removeSource('copy')).toThrow('Source copy not found');
});

test.each([
  { details: { type: 'browser_source', propertiesManager: 'widget', widgetType: 3 }, is: true },
  {
    details: {
      type: 'browser_source',
      propertiesManager: 'widget',
      widgetType: 3,
      appId: undefined,
    },
    is: true,
  },
  { details: { type: 'browser_source', propertiesManager: 'widget', widgetType: 4 }, is: false },
  { details: { type: 'browser_source', propertiesManager: 'default' }, is: false },
])('whether a widget is of the same kind: $details', ({ details, is }) => {
  const options = { propertiesManager: 'widget', propertiesManagerSettings: { widgetType: 3 } };
  const widget = create('Widget', 'browser_source', {}, options);
  expect(widget.isSameType(details)).toBe(is);
});

test('a sound device is always heard, and no temporary source takes a name', () => {
  const { sources, obs } = studio;
  const device = create('Desktop', 'wasapi_output_capture', {}, { channel: 1 });
  expect(obs.Global.outputObjectOn(1)).toBe(device.getObsInput());
  expect(device.isSameType({ type: device.type, propertiesManager: 'default' })).toBe(false);
  expect(sources.views.getSourceByChannel(1)?.name).toBe('Desktop');
  device.remove();
  expect(obs.Global.outputObjectOn(1)).toBeNull();

  const preview = create('Camera', 'dshow_input', {}, { isTemporary: true });
  expect(sources.views.suggestName('Camera')).toBe('Camera');
  expect(sources.views.getSource(preview.sourceId)?.name).toBe('Camera');
  preview.remove();
  expect(sources.views.temporarySources).toEqual([]);
});

test('a source that is removed leaves no item behind, and no scene without its source', () => {
  const { scene, scenes, sources } = studio;
  const device = create('Microphone', 'wasapi_input_capture', {}, { channel: 3 });
  for (const source of [device, create('Block', 'color_source')]) {
    const other = scenes.createScene('Other');
    for (const shown of [scene, other, scene]) shown.addSource(source.sourceId);
    source.remove();
    expect([scene.nodes, other.nodes, source.isDestroyed()]).toEqual([[], [], true]);
  }
  expect(() => sources.removeSource(scene.id)).toThrow('is a scene');
  expect(scene.getSource().isDestroyed()).toBe(false);
});

test('the mouse and the keys reach a page as the engine wants them', () => {
  const source: Source = create('Page', 'browser_source');
  const input = source.getObsInput();
  const calls: unknown[] = [];
  for (const name of ['sendMouseClick', 'sendMouseWheel', 'sendKeyClick'] as const) {
    vi.spyOn(input, name).mockImplementation((...args: unknown[]) => void calls.push(args));
  }
  source.mouseClick(2, { x: 1.9, y: 2.1 }, true);
  source.mouseClick(3, { x: 0, y: 0 }, true);
  source.mouseWheel({ x: 1, y: 2 }, { x: 0, y: -1.5 });
  source.keyInput('Enter', 13, false, { alt: true, ctrl: false, shift: true });
  expect(calls).toEqual([
    [{ modifiers: 64, x: 1, y: 2 }, 2, true, 1],
    [{ modifiers: 0, x: 1, y: 2 }, 0, 2],
    [{ modifiers: 10, text: '\r', nativeModifiers: 0, nativeScancode: 0, nativeVkey: 13 }, false],
  ]);
});
