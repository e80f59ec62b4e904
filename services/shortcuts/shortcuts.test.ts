import { expect, test } from 'vitest';
import { ShortcutsService } from '.';

test.each([
  { layout: 'German', key: 'z', code: 'KeyY', name: 'CTRL+Z' },
  { layout: 'French', key: 'z', code: 'KeyW', name: 'CTRL+Z' },
  { layout: 'Russian', key: 'я', code: 'KeyZ', name: 'CTRL+Z' },
  { layout: 'any', key: 'ArrowLeft', code: 'ArrowLeft', name: 'CTRL+ARROWLEFT' },
  { layout: 'any', metaKey: true, key: 'Delete', code: 'Delete', name: 'CTRL+WINDOWS+DELETE' },
])('on the $layout keyboard, Ctrl with $key is $name', ({ metaKey = false, key, code, name }) => {
  const held = { ctrlKey: true, shiftKey: false, altKey: false, metaKey };
  expect(ShortcutsService.getShortcutName({ ...held, key, code })).toBe(name);
});
