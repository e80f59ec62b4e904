import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { open, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { makeFolder } from 'test/helpers/folder';
import { expect, onTestFinished, test, vi } from 'vitest';
import { askDisk, isGone, isPulledOut } from './ask-disk';
import { sleep } from './time';

vi.mock('node:fs/promises', { spy: true });

test('a disk that sleeps is waited for, and one that was given up is asked again after its answer', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const ask = (answersAfterMs: number) =>
    askDisk('/disk', () => sleep(answersAfterMs)).then(
      () => 'answered',
      error => error.message,
    );
  const silence = expect.stringContaining('/disk');

  const asleep = ask(10_000);
  const away = ask(60_000);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await asleep).toBe('answered');

  await vi.advanceTimersByTimeAsync(30_000);
  expect(await away).toEqual(silence);
  expect(await ask(0)).toEqual(silence);
  await vi.advanceTimersByTimeAsync(30_000);
  const awake = ask(0);
  await vi.advanceTimersByTimeAsync(1);
  expect(await awake).toBe('answered');
});

test('a file counts as gone only when its disk says so, not when the disk itself fails', async () => {
  const paths = [__filename, `${__filename}/a`, '/none/b', `/tmp/${'long'.repeat(100)}.mp4`];
  const areGone = () => Promise.all(paths.map(isGone));
  expect(await areGone()).toEqual([false, true, true, true]);
  vi.mocked(stat).mockRejectedValue(Object.assign(new Error(), { code: 'ENOTCONN' }));
  expect(await areGone()).toEqual([false, false, false, false]);
});

test('a disk counts as pulled out until it is mounted, also while its folder is there already', async () => {
  const folder = join(makeFolder(), 'stick');
  const file = join(folder, 'Recording.mp4');
  expect(await isPulledOut(file)).toBe(true);
  mkdirSync(folder);
  expect(await isPulledOut(file)).toBe(true);
  vi.mocked(open).mockRejectedValueOnce(Object.assign(new Error(), { code: 'EIO' }));
  expect(await isPulledOut(file)).toBe(true);

  writeFileSync(file, '');
  expect(await isPulledOut(file)).toBe(false);
  writeFileSync(join(folder, 'Another.mp4'), '');
  rmSync(file);
  expect(await isPulledOut(file)).toBe(false);
});
