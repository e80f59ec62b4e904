import { expect, test } from 'vitest';
import { getCombinationText } from './hotkey-text';

const none = { alt: false, ctrl: false, shift: false, meta: false };

test.each([
  ['KeyA', { shift: true, ctrl: true }, false, 'Ctrl+Shift+A'],
  ['Digit1', { meta: true, alt: true }, true, 'Opt+Cmd+1'],
  ['Digit1', { meta: true, alt: true }, false, 'Alt+Win+1'],
  ['Numpad1', {}, false, 'Numpad1'],
  ['X1MouseButton', { ctrl: true }, false, 'Ctrl+Mouse 4'],
])('%s with %j', (key, held, isMac, text) =>
  expect(getCombinationText({ key, modifiers: { ...none, ...held } }, isMac)).toBe(text),
);
