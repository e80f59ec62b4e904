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
  for (const [windowId, name] of [
    ['main', 'a'],
    ['projector', 'b'],
  ]) {
    // The vertical canvas isn't there yet, and the main one stands in for it.
    video.createOBSDisplay(windowId, name, 0, 'vertical');
    video.setOBSDisplayPaddingSize(name, 10);
    video.resizeOBSDisplay(name, 980, 1000);
  }
  const sizes = () => ['a', 'b'].map(name => video.getOBSDisplayPreviewSize(name));
  expect(sizes()).toEqual(Array(2).fill({ width: 960, height: 540 }));
  windowDestroyed.next('projector');
  expect(sizes()).toEqual([
    { width: 960, height: 540 },
    { width: 0, height: 0 },
  ]);
});
