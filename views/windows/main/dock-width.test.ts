/*
 * Checks fitDock at a fixed window width. Nothing stored gives 1600 * 0.28 = 448; an editor of
 * 1400 leaves 200, which lowers the minimum too.
 */
import { expect, test } from 'vitest';
import { fitDock } from './dock-width';

test.each([
  { name: 'at first', stored: 0, editor: 500, expected: { min: 290, max: 800, width: 448 } },
  { name: 'too narrow', stored: 200, editor: 500, expected: { min: 290, max: 800, width: 290 } },
  { name: 'squeezed', stored: 448, editor: 1400, expected: { min: 200, max: 200, width: 200 } },
])('the dock of a window of 1600 pixels, $name', ({ stored, editor, expected }) => {
  expect(fitDock(stored, 1600, editor)).toEqual(expected);
});
