import { expect, test } from 'vitest';
import { choosePart, stepPart } from './duration';

const limits = { min: 10, max: 7300 };

test.each([
  [125, 'm', 3, 180],
  [125, 's', 30, 150],
  [125, 'h', 1, 3725],
  [3725, 's', 30, 3750],
  [3725, 'm', 5, 3900],
  [7290, 's', 59, 7300],
  [30, 's', 0, 10],
] as const)('of %i seconds, choosing %s = %i gives %i', (duration, unit, part, expected) =>
  expect(choosePart(duration, unit, part, limits)).toBe(expected),
);

test('steps end at the limits; a senseless minimum is none', () => {
  expect(stepPart(7290, 'm', 1, limits)).toBe(7300);
  expect(stepPart(50, 'm', -1, limits)).toBe(10);
  expect(stepPart(50, 'm', -1, { min: 9000, max: 7300 })).toBe(0);
});
