import { type Studio, startStudio } from 'services/scenes/studio.fixture';
import type { WindowsService } from 'services/windows';
import { beforeAll, expect, test } from 'vitest';
import type { VideoService } from './index';

let studio: Studio;

beforeAll(async () => {
  studio = await startStudio();
});

test('the displays of a window end with it', () => {
  const video = studio.getService<VideoService>('VideoService');
  const { windowDestroyed } = studio.getService<WindowsService>('WindowsService');
  const paddingColor = { r: 0, g: 0, b: 0 };
  for (const [windowId, name] of [
    ['main', 'a'],
    ['projector', 'b'],
  ]) {
    // The vertical canvas isn't there yet, and the main one stands in for it.
    const options = { type: 'vertical', renderingMode: 0, paddingColor, paddingSize: 10 } as const;
    video.createOBSDisplay(windowId, name, options);
    video.resizeOBSDisplay(name, 980, 1000);
  }
  const sizes = () => ['a', 'b'].map(studio.obs.NodeObs.OBS_content_getDisplayPreviewSize);
  expect(sizes()).toEqual(Array(2).fill({ width: 960, height: 540 }));
  windowDestroyed.next('projector');
  expect(sizes()).toEqual([
    { width: 960, height: 540 },
    { width: 0, height: 0 },
  ]);
});
