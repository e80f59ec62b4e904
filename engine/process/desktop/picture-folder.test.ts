import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { makePictureFolder, removeLeftovers } from './picture-folder';

test('what an own process has left is removed, and nothing of another user', () => {
  const used = makePictureFolder();
  const { pid } = spawnSync('true');
  const left = join(dirname(used), `tarvo-pictures-${pid}-left`);
  mkdirSync(left);
  onTestFinished(() => {
    for (const path of [used, left]) rmSync(path, { recursive: true, force: true });
  });

  const getUser = vi.spyOn(process, 'getuid').mockReturnValue(process.getuid!() + 1);
  removeLeftovers();
  expect(existsSync(left)).toBe(true);
  getUser.mockRestore();
  removeLeftovers();
  expect([left, used].map(path => existsSync(path))).toEqual([false, true]);
});
