import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startCollections } from 'services/scene-collections/collections.fixture';
import { plugInCamera } from 'test/helpers/devices';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { TwitchStudioImporterService } from '.';

async function install(layouts: unknown) {
  const studio = await startCollections();
  for (const level of ['warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
  const { getStartRecord } = await import('shell/client/ipc');
  const folder = join(getStartRecord().paths.appData, 'Twitch Studio');
  mkdirSync(folder);
  writeFileSync(join(folder, 'layouts.json'), JSON.stringify(layouts));
  const importer = studio.getService<TwitchStudioImporterService>('TwitchStudioImporterService');
  return { ...studio, importer };
}

const topRight = { left: 0.5, right: 0, top: 0, bottom: 0.5 };
const compositor = (id: string, inputs: string[]) => {
  const layers = Object.fromEntries(inputs.map(name => [name, { name, position: topRight }]));
  return { id, pluginId: 'compositor', inputs, pluginSettings: { layers } };
};
const node = (id: string, pluginId: string, pluginSettings = {}) => ({
  id,
  pluginId,
  pluginSettings,
});
const outputSize = { width: 1280, height: 720 };

const layouts = {
  graphics: { canvasWidth: 1280, canvasHeight: 720 },
  layoutSettings: {
    layouts: [
      { displayName: 'Main', videoOutput: 'main' },
      { displayName: 'Hidden', videoOutput: 'main', collections: [{ name: 'unlisted' }] },
      { displayName: 'Chat', videoOutput: 'chat' },
    ],
  },
  graph: {
    nodes: [
      compositor('main', [
        'Screen',
        'Camera',
        'Hologram',
        'Lost',
        'Red',
        'Title',
        'Gone',
        'Alerts',
        'Page',
      ]),
      compositor('chat', ['Camera']),
      node('Screen', 'primaryScreenShare'),
      node('Camera', 'windowsVideoCapture'),
      node('Hologram', 'hologram'),
      node('Red', 'colorInput', { color: { g: 0, b: 0 }, outputSize }),
      node('Title', 'nativeText', { text: 'Hello', outputSize }),
      node('Gone', 'nativeMedia', { media: { type: 'image', filePath: '/gone.png' } }),
      node('Alerts', 'browserSource', { url: 'https://a.test/firstPartyAlerts?key=1', outputSize }),
      node('Page', 'browserSource', { url: 'https://a.test/page', outputSize }),
    ],
  },
};

test('layouts become scenes whose items cover their boxes', async () => {
  const { importer, sources, scenes, videoSettings, sceneNames } = await install(layouts);
  await plugInCamera('camera');
  // Plays the engine, which finds a size for all but the missing picture.
  sources.sourceAdded.subscribe(({ sourceId: name, type }) => {
    if (type !== 'dshow_input' && type !== 'text_gdiplus') return;
    setImmediate(() => sources.handleSourceCallback([{ name, width: 320, height: 240, flags: 1 }]));
  });
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  sources.sourceAdded.subscribe(({ name }) => {
    if (name === 'Gone') setImmediate(() => vi.advanceTimersByTime(5000));
  });
  const device = (channel: number) => sources.views.getSourceByChannel(channel);
  sources.setMuted(device(3)!.sourceId, true);
  await importer.load();

  expect([1, 3].map(channel => device(channel)?.muted)).toEqual([false, true]);
  expect(sceneNames()).toEqual(['Main', 'Chat']);
  expect(videoSettings.baseResolution).toEqual({ baseWidth: 1280, baseHeight: 720 });
  const [main, chat] = scenes.views.scenes;
  const [page, alerts, gone, title, red, camera, screen] = main.getItems();
  const placed = (scale: number, top = 0) => ({
    position: { x: 640, y: 0 },
    scale: { x: scale, y: scale },
    crop: { top, bottom: top, left: 0, right: 0 },
  });
  expect([page, gone, title, camera].map(({ transform }) => transform)).toMatchObject([
    placed(0.5),
    placed(1),
    placed(2),
    placed(2, 30),
  ]);
  sources.handleSourceCallback([{ name: screen.sourceId, width: 1600, height: 1200, flags: 1 }]);
  expect(screen.getBoundingRect()).toMatchObject({ x: 640, y: 0, width: 640, height: 360 });
  expect(chat.getItems()[0].sourceId).toBe(camera.sourceId);
  expect([page, alerts, title, red, camera].map(item => item.source.getSettings())).toMatchObject([
    { url: 'https://a.test/page', ...outputSize },
    { url: '' },
    { text: 'Hello', font: { face: 'Arial', size: 40 }, extents_cx: 1280 },
    { color: 0xff0000ff | 0 },
    { video_device_id: 'camera' },
  ]);
  expect(alerts.propertiesManagerSettings).toEqual({ widgetType: 0 });
});

test('a file without layouts makes no collection, and the user is told', async () => {
  const { importer, collections, messages } = await install({ graph: {} });
  await expect(importer.import()).rejects.toThrow('no layouts');
  expect(collections.collections).toHaveLength(1);
  expect(messages()).toEqual([expect.stringContaining('layouts.json')]);
});
