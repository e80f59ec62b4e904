import { expect, test } from 'vitest';
import { findCropLimit, toWholePixels } from './transform-fields';

test.each([
  [100.6, 100],
  [-0.5, -1],
  [49 * (1 / 49), 1],
])('%d is shown as %d', (value, shown) => expect(toWholePixels(value)).toBe(shown));

const item = (width: number, height: number, crop = {}) => ({
  width,
  height,
  crop: { left: 0, right: 0, top: 0, bottom: 0, ...crop },
});

test.each([
  ['the opposite edge counts', [item(400, 300, { left: 50, right: 100 })], 'left', 299],
  ['the smallest item decides', [item(400, 300), item(900, 40, { top: 10 })], 'bottom', 29],
  ['sound sets no limit', [item(0, 0), item(400, 300)], 'right', 399],
  ['nor alone', [item(0, 0)], 'top', undefined],
  ['a source that shrank can be uncropped', [item(50, 50, { right: 80 })], 'left', 0],
] as const)('cropping: %s', (_name, items, edge, limit) => {
  expect(findCropLimit([...items], edge)).toBe(limit);
});
