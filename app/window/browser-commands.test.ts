import { expect, test } from 'vitest';
import { isBrowserCommand } from './browser-commands';

test.each([
  { keys: 'Ctrl+p', expected: true },
  { keys: 'Ctrl+-', expected: true },
  { keys: 'Alt+ArrowLeft', expected: true },
  { keys: 'F5', expected: true },
  { keys: 'p', expected: false },
  { keys: 'Ctrl+Z', expected: false },
  { keys: 'Ctrl+ArrowLeft', expected: false },
  // An at sign, where AltGr counts as both.
  { keys: 'Ctrl+Alt+@', expected: false },
  { keys: 'Ctrl+с', code: 'KeyC', expected: false },
  { keys: 'Ctrl+з', code: 'KeyP', expected: true },
  // The key where others have their Z closes a window on French keyboards.
  { keys: 'Ctrl+w', code: 'KeyZ', expected: true },
])('a browser takes $keys: $expected', ({ keys, code = '', expected }) => {
  const held = keys.split('+');
  const key = held.pop()!;
  const stroke = { ctrlKey: held.includes('Ctrl'), altKey: held.includes('Alt'), key, code };
  expect(isBrowserCommand(stroke)).toBe(expected);
});
