/*
 * Checks that VideoService destroys the displays of a page that has ended and leaves those of
 * other windows alone.
 */
import { type Studio, startStudio } from 'services/scenes/studio.fixture';
import { beforeAll, expect, test } from 'vitest';
import type { VideoService } from './index';

let studio: Studio;

// Starting a studio is slow, so one serves the whole file.
beforeAll(async () => {
  studio = await startStudio();
});

test('the displays of a page end with it, also where it crashes and its window stays', () => {
  const video = studio.getService<VideoService>('VideoService');
  for (const [windowId, name] of [
    ['main', 'a'],
    ['child', 'b'],
  ]) {
    // The vertical canvas isn't there yet, and the main one stands in for it.
    video.createOBSDisplay(windowId, name, 0, 'vertical');
    // A padding of 10 on both sides leaves 960 of the 980 pixels in width, and 16:9 makes that 540
    // high.
    video.setOBSDisplayPaddingSize(name, 10);
    video.resizeOBSDisplay(name, 980, 1000);
  }
  const sizes = () => ['a', 'b'].map(name => video.getOBSDisplayPreviewSize(name));
  expect(sizes()).toEqual(Array(2).fill({ width: 960, height: 540 }));
  studio.receive('page-ended', 'child');
  expect(sizes()).toEqual([
    { width: 960, height: 540 },
    { width: 0, height: 0 },
  ]);
});
