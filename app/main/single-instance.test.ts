import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { handOver, takeSingleInstance } from './single-instance';

test('one instance a folder takes the command lines of the others, also after a crash', async () => {
  const folder = join(mkdtempSync(join(tmpdir(), 'tarvo-')), 'long'.repeat(40));
  mkdirSync(folder);
  // What an instance leaves that was killed.
  writeFileSync(join(folder, 'instance'), '');

  const first = await takeSingleInstance(folder);
  expect(await takeSingleInstance(folder)).toBeNull();

  // The second start comes before the first one is ready for it.
  const early = handOver(folder, ['early']);
  const received: string[][] = [];
  await first!.onSecondStart(argv => received.push(argv));
  expect(await early).toBe(true);
  expect(await handOver(folder, ['tarvo://join/ä'])).toBe(true);
  expect(received).toEqual([['early'], ['tarvo://join/ä']]);

  first!.release();
  const next = await takeSingleInstance(folder);
  expect(next).not.toBeNull();
  next!.release();
});
