/*
 * Checks formatBytes from a missing size up to 1024 ** 5, which stays in the last unit as 1024TB.
 */
import { expect, test } from 'vitest';
import { formatBytes } from './format-bytes';

test('sizes have the largest unit that fits, and no zeros behind the point', () => {
  const sizes = [undefined, 0, 500, 1024, 1536, 1024 ** 3, 1024 ** 5];
  expect(sizes.map(size => formatBytes(size)).join(' ')).toBe('0KB 0KB 500 1KB 1.5KB 1GB 1024TB');
  expect(formatBytes(1152, 2)).toBe('1.13KB');
});
