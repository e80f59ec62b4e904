import { expect, test } from 'vitest';
import { placeMenu, withoutIdleSeparators } from './layout';

test.each([
  { name: 'at the pointer', beside: { x: 100, y: 50, width: 0 }, expected: { x: 100, y: 50 } },
  { name: 'in a corner', beside: { x: 790, y: 590, width: 0 }, expected: { x: 590, y: 296 } },
  { name: 'beside its parent', beside: { x: 10, y: 9, width: 200 }, expected: { x: 210, y: 9 } },
  { name: 'left of its parent', beside: { x: 500, y: 9, width: 200 }, expected: { x: 300, y: 9 } },
  { name: 'over a wide parent', beside: { x: 100, y: -20, width: 600 }, expected: { x: 4, y: 4 } },
])('a menu stays in its window $name', ({ beside, expected }) => {
  const place = placeMenu(beside, { width: 200, height: 300 }, { width: 800, height: 600 });
  expect(place).toEqual(expected);
});

test('separators stand only between entries', () => {
  const entries = [...'--a--b-c--'].map(label =>
    label === '-' ? { label, type: 'separator' as const } : { label },
  );
  expect(withoutIdleSeparators(entries).map(({ label }) => label)).toEqual([...'a-b-c']);
});
