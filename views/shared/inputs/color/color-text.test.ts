import { expect, test } from 'vitest';
import { colorToHex, parseColor, parseScreenColor } from './color-text';

test('a typed text counts only as a whole colour of the value’s kind', () => {
  expect(colorToHex({ r: 255, g: 0, b: 9, a: 0.5 })).toBe('#ff000980');
  expect(parseColor('#00FF0080', true)).toEqual({ r: 0, g: 255, b: 0, a: 128 / 255 });
  expect(parseColor('#ABC', false)).toBe('#abc');
  for (const text of ['#abcd', 'abc', '#abcdeg', '#aabbccdd', ''])
    expect(parseColor(text, false)).toBeNull();
  expect(parseColor('#aabbcc', true)).toBeNull();
});

test.each(['#0a80ff', 'rgba(10, 128, 255, 0)'])('%s from the screen is opaque', answer => {
  expect(parseScreenColor(answer, false)).toBe('#0a80ff');
  expect(parseScreenColor(answer, true)).toEqual({ r: 10, g: 128, b: 255, a: 1 });
});
