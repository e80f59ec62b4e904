import { expect, test } from 'vitest';
import { itemCorners } from './item-geometry';

const source = { width: 100, height: 60 };
const plain = {
  x: 10,
  y: 20,
  scaleX: 1,
  scaleY: 1,
  rotation: 0,
  crop: { top: 0, right: 0, bottom: 0, left: 0 },
};

test.each([
  {
    name: 'the crop moves the rest of the picture to the position',
    item: { ...plain, crop: { top: 10, right: 20, bottom: 5, left: 30 } },
    topLeft: { x: 10, y: 20 },
    bottomRight: { x: 60, y: 65 },
  },
  {
    name: 'a negative factor mirrors about the position',
    item: { ...plain, scaleX: -2 },
    topLeft: { x: 10, y: 20 },
    bottomRight: { x: -190, y: 80 },
  },
  {
    name: 'a quarter turn is clockwise about the position, after the scale',
    item: { ...plain, scaleX: 2, rotation: 90 },
    topLeft: { x: 10, y: 20 },
    bottomRight: { x: -50, y: 220 },
  },
  {
    name: 'a crop larger than the source leaves nothing',
    item: { ...plain, crop: { top: 0, right: 80, bottom: 0, left: 80 } },
    topLeft: { x: 10, y: 20 },
    bottomRight: { x: 10, y: 80 },
  },
])('$name', ({ item, topLeft, bottomRight }) => {
  const corners = itemCorners(item, source);
  expect(corners[0]).toEqual(topLeft);
  expect(corners[2]).toEqual(bottomRight);
});
