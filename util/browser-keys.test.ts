import { expect, test } from 'vitest';
import { isBrowserKey } from './browser-keys';

test.each([
  { keys: 'Ctrl+p', expected: true },
  { keys: 'Ctrl+-', code: 'Minus', expected: true },
  { keys: 'Ctrl+Shift+Delete', expected: true },
  { keys: 'Alt+ArrowLeft', expected: true },
  { keys: 'F3', expected: true },
  { keys: 'BrowserRefresh', expected: true },
  { keys: 'Shift+Escape', expected: true },
  { keys: 'Escape', expected: false },
  { keys: 'p', expected: false },
  { keys: 'Ctrl+z', expected: false },
  { keys: 'Ctrl+Shift+ArrowLeft', expected: false },
  // An at sign, where AltGr counts as both.
  { keys: 'Ctrl+Alt+@', expected: false },
  { keys: 'Ctrl+с', code: 'KeyC', expected: false },
  { keys: 'Ctrl+з', code: 'KeyP', expected: true },
  // The key where others have their Z closes a window on French keyboards.
  { keys: 'Ctrl+w', code: 'KeyZ', expected: true },
])('a browser takes $keys: $expected', ({ keys, code = '', expected }) => {
  const held = keys.split('+');
  const key = held.pop()!;
  const [ctrlKey, altKey, shiftKey] = ['Ctrl', 'Alt', 'Shift'].map(name => held.includes(name));
  expect(isBrowserKey({ ctrlKey, altKey, shiftKey, key, code })).toBe(expected);
});
