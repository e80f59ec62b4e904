import { expect, test } from 'vitest';
import { isOnHost } from './trusted-hosts';

test.each([
  ['https://cdn.quillmarch.example/a.overlay', true],
  ['https://cdn.quillmarch.example:8443/a.overlay', true],
  ['http://cdn.quillmarch.example/a.overlay', false],
  ['https://cdn.quillmarch.example.org/a.overlay', false],
  ['https://cdn.quillmarch.example@example.org/a.overlay', false],
  ['file://cdn.quillmarch.example/etc/passwd', false],
  ['a.overlay', false],
  [['https://cdn.quillmarch.example/a.overlay'], false],
])('%j is on the host of the library: %s', (address, expected) => {
  expect(isOnHost(address, 'cdn')).toBe(expected);
});
