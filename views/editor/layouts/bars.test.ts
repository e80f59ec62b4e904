import { expect, test } from 'vitest';
import { fitParts, getLimits, roundFraction, toFractions } from './bars';

test.each([
  { name: 'pixels', stored: [156, 240], expected: [0.22, 0.34] },
  { name: 'shares', stored: [0.6, 0.3], expected: [0.6, 0.3] },
  { name: 'more than there is', stored: [0.9, 600], expected: [0.13, 0.86] },
  { name: 'one pixel', stored: [1, 0.3], expected: [0.01, 0.3] },
  { name: 'a bar that the layout lacks', stored: [0.99, 240], expected: [0.99, 0] },
])('stored sizes: $name', ({ stored: [bar1, bar2], expected }) => {
  expect(Object.values(toFractions({ bar1, bar2 }, 700, expected[1] > 0))).toEqual(expected);
});

test.each([
  { name: 'stay where each has enough', bars: [200, 200], mins: [100, 100, 100], is: [200, 200] },
  { name: 'grow to their minimum', bars: [50, 200], mins: [100, 330, 100], is: [330, 200] },
  { name: 'leave the rest its minimum', bars: [300, 300], mins: [330, 100, 150], is: [100, 270] },
  { name: 'stay where all is too small', bars: [50, 200], mins: [400, 330, 100], is: [50, 200] },
])('the parts of the bars $name', ({ bars: [bar1, bar2], mins, is }) => {
  const [rest, least1, least2] = mins;
  const fitted = fitParts({ bar1, bar2 }, { rest, bar1: least1, bar2: least2 }, 700);
  expect(Object.values(fitted)).toEqual(is);
});

const size = 700;
const bars = { bar1: 154, bar2: 238 };

test.each([
  { name: 'to the nearest share', bar: 'bar1', to: 200, rest: 0, expected: 0.29 },
  { name: 'not below its minimum', bar: 'bar2', to: 0, rest: 0, expected: 0.18 },
  { name: 'never over the whole', bar: 'bar1', to: 900, rest: 0, expected: 0.65 },
  { name: "beside the other bar's part", bar: 'bar2', to: 900, rest: 120, expected: 0.6 },
  { name: 'no further into too small a rest', bar: 'bar2', to: 900, rest: 400, expected: 0.34 },
] as const)('a bar is dragged $name', ({ bar, to, rest, expected }) => {
  const limits = getLimits(bar, bars, { rest, bar1: 90, bar2: 120 }, size);
  expect(roundFraction(to, limits, size)).toBe(expected);
});
