import { expect, test } from 'vitest';
import { calculateColumnTotal, calculateMinimum } from './minimums';

const [free, feed, list] = [0, 330, 200].map(x => ({ x, y: 120 }));

test.each([
  { name: 'nothing', entries: [], expected: 10 },
  { name: 'an element without a minimum', entries: [free], expected: 0 },
  { name: 'rows of such elements', entries: [[free], [free]], expected: 10 },
  { name: 'the widest entry', entries: [list, feed], expected: 330 },
  { name: 'a row within a column', entries: [feed, [list, list]], expected: 400 },
  { name: 'a row with a gap', entries: [[list, undefined]], expected: 210 },
])('the least width of $name', ({ entries, expected }) => {
  expect(calculateMinimum('x', entries)).toBe(expected);
});

test('columns add up', () => {
  expect(calculateColumnTotal([[feed], [free, [list, list]], list, undefined])).toBe(930);
});
