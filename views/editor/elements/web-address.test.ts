import { expect, test } from 'vitest';
import { toWebAddress } from './web-address';

test.each([
  [' example.com/a ', 'https://example.com/a'],
  ['HTTP://example.com', 'HTTP://example.com'],
  ['file:///etc/passwd', 'https://file:///etc/passwd'],
  [undefined, ''],
])('"%s" is loaded as "%s"', (typed, expected) => expect(toWebAddress(typed)).toBe(expected));
