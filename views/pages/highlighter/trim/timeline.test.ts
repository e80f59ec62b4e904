import { expect, test } from 'vitest';
import { countThumbnails, type Handle, moveHandle, pickFrames } from './timeline';

test.each<[Handle, number, object]>([
  ['start', 10, { start: 10, end: 5 }],
  ['start', -3, { start: 0, end: 5 }],
  ['start', 28, { start: 25, end: 5 }],
  ['end', 20, { start: 2, end: 10 }],
  ['end', 31, { start: 2, end: 0 }],
  ['end', -1, { start: 2, end: 28 }],
])('the %s handle is moved to second %d of 30', (handle, time, trims) => {
  expect(moveHandle({ start: 2, end: 5 }, handle, time, 30)).toEqual(trims);
});

test.each([
  [150, [0]],
  [300, [0, 19]],
  [640, [0, 6, 12, 19]],
])('a timeline of %d pixels shows the frames %j', (width, frames) => {
  expect(pickFrames(countThumbnails(width))).toEqual(frames);
});
