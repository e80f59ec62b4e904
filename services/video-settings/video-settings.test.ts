/*
 * Checks how the canvases of VideoSettingsService start, change, are stored and are given up. Each
 * test starts a worker of its own through start, changes settings, and compares three places that
 * have to agree: the engine's contexts, the state stored by DualOutputService, and the engine's
 * Video category in SettingsService. Changes reach the engine after a delay, so the tests move a
 * faked clock instead of waiting.
 */
import { startWorker } from 'services/core/worker.fixture';
import type { DualOutputService } from 'services/dual-output';
import { loadSceneServices } from 'services/scenes/studio.fixture';
import type { SettingsService } from 'services/settings';
import type { VideoInfo, VideoSettingsService } from 'services/video-settings';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

// Timeouts alone are faked, so a delayed write runs when a test advances the clock, while promises
// and other timers go on as usual.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

/** A run with what the last one stored of its canvases. */
async function start(videoSettings: object = {}) {
  // Stored as JSON under the service's own key, so the worker reads it as it starts. An empty
  // object stands for a run that has stored no canvas.
  const storage = {
    'PersistentStatefulService-DualOutputService': JSON.stringify({ videoSettings }),
  };
  const { getService } = await startWorker(loadSceneServices, { storage });
  return {
    video: getService<VideoSettingsService>('VideoSettingsService'),
    stored: getService<DualOutputService>('DualOutputService').state.videoSettings,
    settings: getService<SettingsService>('SettingsService'),
  };
}

test('the first run takes over the engine’s canvas, later ones that of the last run', async () => {
  const first = await start();
  expect(first.video.baseResolution).toEqual({ baseWidth: 1920, baseHeight: 1080 });
  // The vertical canvas has values to show, 720x1280 at 30-1, before it has any state.
  expect(first.video.state.vertical).toBeNull();
  expect(first.stored.horizontal).toEqual(first.video.contexts.horizontal!.video);
  expect(first.video.values.vertical).toMatchObject({ baseRes: '720x1280', fpsCom: '30-1' });

  // Differs from the engine's own 1920x1080, so the result tells which of the two was taken. No
  // vertical canvas is stored, and it still gets the rate of 60 from this one.
  const horizontal = { ...first.stored.horizontal, baseWidth: 1280, baseHeight: 720, fpsNum: 60 };
  const { video, settings } = await start({ horizontal, activeDisplays: { vertical: true } });
  const ready = vi.fn();
  video.establishedContext.subscribe(ready);
  // The subscription comes after the start and is still called, once.
  expect(ready).toHaveBeenCalledOnce();
  expect(video.contexts.horizontal!.video).toEqual(horizontal);
  expect(video.contexts.vertical!.video).toMatchObject({ baseWidth: 720, fpsNum: 60 });
  expect(settings.views.values.Video.Base).toBe('1280x720');
});

// Rates from 1 to 1000 are kept, both ends included. Above that, at 0, or at 1/2, which is half a
// frame per second, the whole fraction becomes 30/1.
test.each([
  { rate: [1001, 1], expected: [30, 1] },
  { rate: [0, 1], expected: [30, 1] },
  { rate: [1, 2], expected: [30, 1] },
  { rate: [1000, 1], expected: [1000, 1] },
  { rate: [1, 1], expected: [1, 1] },
])('a stored frame rate of $rate starts as $expected', async ({ rate, expected }) => {
  const { video } = await start({ horizontal: { fpsNum: rate[0], fpsDen: rate[1] } });
  const { fpsNum, fpsDen } = video.contexts.horizontal!.video;
  expect([fpsNum, fpsDen]).toEqual(expected);
});

test('changes reach both canvases in one go, and the vertical one follows in rate and scaling', async () => {
  const { video, stored, settings } = await start({ activeDisplays: { vertical: true } });
  const { horizontal, vertical } = video.contexts;
  const write = vi.spyOn(horizontal!, 'video', 'set');
  // As when somebody types 1280 digit by digit: the intermediate widths must not reach the engine.
  for (const baseWidth of [1, 12, 128, 1280]) video.setSettings({ baseWidth, baseHeight: 720 });
  video.setVideoSettings('horizontal', [
    { key: 'fpsNum', value: 60 },
    { key: 'fpsDen', value: 1 },
  ]);
  video.setVideoSetting('scaleType', 5);
  video.setSettings({ baseWidth: 1080, baseHeight: 1920 }, 'vertical');
  // The engine has nothing yet, though the service and the Video category already show the new
  // values.
  expect(write).not.toHaveBeenCalled();
  expect(video.baseWidth).toBe(1280);
  expect(settings.views.values.Video).toMatchObject({ Base: '1280x720', FPSNum: 60 });

  vi.advanceTimersByTime(200);
  // One write carries the last width, the rate and the scaling together.
  expect(write).toHaveBeenCalledOnce();
  const shared: Partial<VideoInfo> = { fpsNum: 60, fpsDen: 1, scaleType: 5 };
  expect(horizontal!.video).toMatchObject({ baseWidth: 1280, baseHeight: 720, ...shared });
  expect(vertical!.video).toMatchObject({ baseWidth: 1080, baseHeight: 1920, ...shared });
  expect(stored.vertical).toEqual(vertical!.video);

  // The width of 0 is dropped and the height of the same call is kept, which leaves 1280x600.
  video.setSettings({ baseWidth: 0, baseHeight: 600 });
  vi.advanceTimersByTime(200);
  expect(video.baseResolution).toEqual({ baseWidth: 1280, baseHeight: 600 });
  expect(stored.horizontal).toEqual(horizontal!.video);
});

test('a vertical canvas that comes later has the rate of the horizontal one', async () => {
  const { video } = await start();
  video.setSettings({ fpsNum: 60, fpsDen: 1 });
  // The clock hasn't moved since the change, so the new canvas can't depend on the delayed write
  // for its rate.
  video.validateVideoContext();
  expect(video.contexts.vertical!.video).toMatchObject({ baseWidth: 720, fpsNum: 60 });
});

test('what was saved in the engine’s category is taken over, or put right', async () => {
  const { video, stored, settings } = await start({ activeDisplays: { vertical: true } });
  const { horizontal, vertical } = video.contexts;
  // Written to the category alone, 640x360 gives way to the size that the canvas really has.
  settings.setSettingValue('Video', 'Base', '640x360');
  video.confirmVideoSettingDimensions();
  expect(settings.views.values.Video.Base).toBe('1920x1080');

  horizontal!.legacySettings = { baseWidth: 1280, outputWidth: 852, fpsNum: 60, range: 1 };
  video.migrateAutoConfigSettings();
  expect(horizontal!.video).toMatchObject({ baseWidth: 1280, outputWidth: 852, fpsNum: 60 });
  expect(stored.horizontal).toEqual(horizontal!.video);
  // The horizontal canvas changed at once; the vertical one follows after the delay, in rate and
  // range but not in size.
  vi.advanceTimersByTime(200);
  expect(vertical!.video).toMatchObject({ baseWidth: 720, outputWidth: 720, fpsNum: 60, range: 1 });
});

test('the last change is kept when the studio ends right after it', async () => {
  const { video } = await start();
  // Held here because the service lets go of its contexts when it shuts down.
  const context = video.contexts.horizontal!;
  video.setSettings({ baseWidth: 640, baseHeight: 360 });
  // No time passes before this, so the shutdown itself has to write the pending change.
  video.shutdown();
  expect(context.legacySettings).toMatchObject({ baseWidth: 640, baseHeight: 360 });
  expect(video.contexts.horizontal).toBeNull();
  expect(video.state.horizontal).toBeNull();
  expect(video.baseWidth).toBe(1920);
});
