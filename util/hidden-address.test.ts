import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { afterEach, expect, test, vi } from 'vitest';
import { hideAddress } from './hidden-address';
import { meetStranger, stranger } from './stranger.fixture';

afterEach(() => void vi.restoreAllMocks());

async function visit(address: string, user = {}) {
  const script = `fetch('${address}', { redirect: 'manual' })
    .then(({ status, headers }) => console.log(status, headers.get('location')), () => console.log('gone'))`;
  const { stdout } = await promisify(execFile)(process.execPath, ['-e', script], user);
  return stdout.trim();
}

test('a hidden address leads the own user to the real one, once', async () => {
  const real = 'https://example.com/?login_token=1&r=a%20b';
  const address = await hideAddress(real);
  expect(address).not.toContain('token');
  meetStranger();
  expect(await visit(address, stranger)).toBe('404 null');
  vi.restoreAllMocks();
  expect([await visit(address), await visit(address)]).toEqual([`302 ${real}`, 'gone']);
});
