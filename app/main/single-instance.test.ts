import { mkdirSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { eventually } from 'test/helpers/eventually';
import { makeFolder } from 'test/helpers/folder';
import { expect, test } from 'vitest';
import { lockName, takeSingleInstance } from './single-instance';

test('one instance a folder takes the command lines of the others, also after a crash', async () => {
  const folder = join(makeFolder(), 'long'.repeat(40));
  mkdirSync(folder);
  // What an instance leaves that was killed.
  writeFileSync(join(folder, 'instance'), '');

  const first = await takeSingleInstance(folder, []);
  // Other users can't hold what they can't open.
  expect(statSync(join(folder, lockName)).mode & 0o077).toBe(0);
  // The second start comes before the first one is ready for it.
  const early = takeSingleInstance(folder, ['early']);
  // It waits for as long as the first one updates.
  let refusals = 0;
  await first!.onSecondStart(() => ++refusals < 0);
  await eventually(() => expect(refusals).toBeGreaterThan(1));
  const received: string[][] = [];
  let isEnding = false;
  await first!.onSecondStart(argv => {
    if (!isEnding) received.push(argv);
    return !isEnding;
  });
  expect(await early).toBeNull();
  expect(await takeSingleInstance(folder, ['tarvo://join/ä'])).toBeNull();
  expect(received).toEqual([['early'], ['tarvo://join/ä']]);

  isEnding = true;
  const waiting = takeSingleInstance(folder, []);
  setTimeout(() => first!.release(), 150);
  const next = await waiting;
  expect(next).not.toBeNull();
  expect(received).toHaveLength(2);
  next!.release();
});
