import { expect, test } from 'vitest';
import { findWindow, parseWindowId, windowId } from './windows';

const wanted = { number: 7, process: 100, windowClass: 'Editor', title: 'a: 100% ✓' };

test('an id keeps any title, and other texts are no ids', () => {
  expect(parseWindowId(windowId(wanted))).toEqual(wanted);
  for (const text of ['7', 'window:7:0', 'monitor:0', 'window:7:1:%:a']) {
    expect(parseWindowId(text), text).toBeNull();
  }
});

test.each([
  ['the same window with a new title', [{ title: 'b' }], 0],
  ['the program started anew', [{ number: 9, process: 200 }], 0],
  ['the same window before its twin', [{ number: 9 }, {}], 1],
  ['its number in another program', [{ windowClass: 'Bank', process: 200 }], -1],
  ['its number in a second run of the program', [{ title: 'b', process: 200 }], -1],
  ['another window of the program', [{ number: 8, title: 'b' }], -1],
])('%s', (_, differences, index) => {
  const windows = differences.map(difference => ({ ...wanted, ...difference }));
  expect(findWindow(windows, wanted)).toBe(windows[index]);
});
