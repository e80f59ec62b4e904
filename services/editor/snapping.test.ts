import type { Area } from 'util/rect';
import { expect, test } from 'vitest';
import { findSnapTargets, snap } from './snapping';

const canvas = { x: 0, y: 0, width: 1920, height: 1080 };
const other = { x: 500, y: 300, width: 200, height: 100 };

const cases: { name: string; area: Partial<Area>; expected: Partial<Area>; others?: Area[] }[] = [
  { name: 'to the left edge of the canvas', area: { x: 15 }, expected: { x: 0 } },
  { name: 'not from too far', area: { x: 20 }, expected: { x: 20 } },
  { name: 'from outside, too', area: { x: -19 }, expected: { x: 0 } },
  { name: 'into a corner', area: { x: 1810, y: 1015 }, expected: { x: 1820, y: 1030 } },
  { name: 'not to an edge that it lies beyond', area: { x: 15, y: 1101 }, expected: { x: 15 } },
  {
    name: 'to the left one of two that are as near',
    area: { x: 9, width: 1902 },
    expected: { x: 0 },
  },
  { name: 'to the nearer one alone', area: { x: 12, width: 1900 }, expected: { x: 20 } },
  { name: 'beside another item', area: { x: 398, y: 350 }, expected: { x: 400 }, others: [other] },
  { name: 'to its other side', area: { x: 705, y: 350 }, expected: { x: 700 }, others: [other] },
  { name: 'above it', area: { x: 550, y: 260 }, expected: { y: 250 }, others: [other] },
  { name: 'not in line with it', area: { x: 495, y: 350 }, expected: { x: 495 }, others: [other] },
  {
    name: 'not to one further down',
    area: { x: 398, y: 200 },
    expected: { x: 398 },
    others: [other],
  },
  {
    name: 'to the first of two that are as near',
    area: { x: 705, y: 350 },
    expected: { x: 700 },
    others: [other, { ...other, x: 510 }],
  },
];

test.each(cases)('an item snaps $name', ({ area: part, expected, others = [] }) => {
  const area = { x: 800, y: 500, width: 100, height: 50, ...part };
  const shift = snap(area, findSnapTargets(canvas, others), 20);
  expect({ x: area.x + shift.x, y: area.y + shift.y }).toMatchObject(expected);
});

test('without targets nothing snaps', () => {
  expect(snap({ x: 1, y: 1, width: 9, height: 9 }, findSnapTargets(null, []), 20)).toEqual({
    x: 0,
    y: 0,
  });
});
