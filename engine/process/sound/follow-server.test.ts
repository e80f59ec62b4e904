import { eventually } from 'test/helpers/eventually';
import { makeFolder } from 'test/helpers/folder';
import { pathWith } from 'test/helpers/path-with';
import { afterEach, expect, test, vi } from 'vitest';
import { followServer } from './sound-server';

afterEach(() => vi.unstubAllEnvs());

test('of a server that goes as soon as it has come, the last word is that it went', async () => {
  vi.stubEnv('PATH', pathWith(makeFolder(), 'pactl', 'exit'));
  const signs: boolean[] = [];
  const stop = followServer(isThere => signs.push(isThere));
  await eventually(() => expect(signs.length).toBeGreaterThan(1));
  stop();
  expect(signs).toEqual([true, false]);
});
