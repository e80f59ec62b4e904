import type { Point } from 'util/item-geometry';
import { Rect } from 'util/rect';
import { ScalableRectangle } from 'util/scalable-rectangle';
import { expect, test } from 'vitest';
import { getAnchor, type Handle, handles } from './handles';
import { cropTo, getScaleFactors } from './resizing';

const find = (name: Handle['name']) => handles.find(handle => handle.name === name)!;

test.each<{
  name: string;
  handle: Handle['name'];
  pointer: [x: number, y: number];
  free: [x: number, y: number];
  locked: number;
}>([
  { name: 'a corner', handle: 'se', pointer: [500, 200], free: [2, 1], locked: 2 },
  { name: 'the opposite corner', handle: 'nw', pointer: [200, 0], free: [0.5, 2], locked: 2 },
  { name: 'a side', handle: 'e', pointer: [200, 999], free: [0.5, 1], locked: 0.5 },
  { name: 'the top', handle: 'n', pointer: [999, 150], free: [1, 0.5], locked: 0.5 },
  { name: 'a side to nothing', handle: 'w', pointer: [300, 0], free: [0.005, 1], locked: 0.005 },
])('pulling $name scales by it', ({ handle: name, pointer: [x, y], free, locked }) => {
  const area = new Rect({ x: 100, y: 100, width: 200, height: 100 });
  const handle = find(name);
  const anchor = area.getOffsetFromOrigin(getAnchor(handle));
  const place = area.getOffsetFromOrigin(handle.position);
  const getFactors = (keep: boolean) => getScaleFactors(handle, anchor, place, { x, y }, keep);
  expect(getFactors(false)).toEqual({ x: free[0], y: free[1] });
  expect(getFactors(true)).toEqual({ x: locked, y: locked });
});

const item = { x: 100, y: 100, width: 100, height: 60 };
const uncropped = { top: 0, right: 0, bottom: 0, left: 0 };

test.each<{
  name: string;
  item?: object;
  handle: Handle['name'];
  pointer: [x: number, y: number];
  crop: object;
  position?: Point;
}>([
  { name: 'the right side', handle: 'e', pointer: [150, 0], crop: { right: 48 } },
  { name: 'all but two pixels', handle: 'e', pointer: [100, 0], crop: { right: 98 } },
  { name: 'no more than that', handle: 'e', pointer: [20, 0], crop: { right: 98 } },
  { name: 'nothing outside', handle: 'e', pointer: [300, 0], crop: { right: 0 } },
  {
    name: 'the left side',
    handle: 'w',
    pointer: [132, 0],
    crop: { left: 30 },
    position: { x: 130, y: 100 },
  },
  {
    name: 'the top of a larger one',
    item: { scaleX: 2, scaleY: 2, crop: { ...uncropped, bottom: 10 } },
    handle: 'n',
    pointer: [0, 125],
    crop: { bottom: 10, top: 11 },
    position: { x: 100, y: 122 },
  },
  {
    name: 'the bottom',
    handle: 's',
    pointer: [0, 140],
    crop: { bottom: 18 },
  },
  {
    name: 'what is left of a mirrored one',
    item: { x: 200, scaleX: -1 },
    handle: 'w',
    pointer: [132, 0],
    crop: { right: 30 },
    position: { x: 200, y: 100 },
  },
  {
    name: 'what is on top of a turned one',
    item: { x: 160, rotation: 90 },
    handle: 'n',
    pointer: [0, 132],
    crop: { left: 30 },
    position: { x: 160, y: 130 },
  },
  {
    name: 'the end of a tilted one',
    // Its sides go along (0.8, 0.6) and (-0.6, 0.8).
    item: { rotation: (Math.atan2(3, 4) * 180) / Math.PI },
    handle: 'e',
    pointer: [100 + 40 - 6, 100 + 30 + 8],
    crop: { right: 48 },
  },
  {
    name: 'the start of a tilted one',
    item: { rotation: (Math.atan2(3, 4) * 180) / Math.PI },
    handle: 'w',
    pointer: [100 + 16, 100 + 12],
    crop: { left: 18 },
    position: { x: 114.4, y: 110.8 },
  },
])('cropping takes $name', ({ item: more, handle, pointer: [x, y], crop, position }) => {
  const result = cropTo(new ScalableRectangle({ ...item, ...more }), find(handle), { x, y });
  expect(result.crop).toEqual({ ...uncropped, ...crop });
  expect(result.position.x).toBeCloseTo(position?.x ?? 100);
  expect(result.position.y).toBeCloseTo(position?.y ?? 100);
});
