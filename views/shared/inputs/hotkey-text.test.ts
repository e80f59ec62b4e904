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

test.each([
  { layout: 'French', caps: { KeyQ: 'a', KeyM: ',', Digit2: 'é' }, texts: ['A', ',', '2'] },
  { layout: 'German', caps: { Semicolon: 'ö', Minus: 'ß', KeyI: 'i' }, texts: ['Ö', 'ß', 'I'] },
  { layout: 'Hungarian', caps: { Backquote: '0', Digit0: 'ö' }, texts: ['0', 'Ö'] },
  { layout: 'Turkish', caps: { KeyI: 'ı', Quote: 'i' }, texts: ['I', 'İ'] },
  { layout: 'Hebrew', caps: { KeyQ: '/', KeyE: 'ק', Comma: 'ת' }, texts: ['Q', 'E', 'Comma'] },
  { layout: 'American', caps: { Semicolon: ';', KeyQ: 'q' }, texts: ['Semicolon', 'Q'] },
])('on a $layout keyboard, keys are called as they are labelled', ({ caps, texts }) => {
  const nameOf = (key: string) =>
    getCombinationText({ key, modifiers: none }, false, new Map(Object.entries(caps)));
  expect(Object.keys(caps).map(nameOf)).toEqual(texts);
});
