import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { makeFolder } from 'test/helpers/folder';
import { expect, test } from 'vitest';
import { FileWrites } from './file-writes';

test('what comes just when the last job ends is written, too', async () => {
  const folder = makeFolder();
  await writeFile(join(folder, 'file'), '');
  const late = join(folder, 'late');
  const reports: string[] = [];
  const writes = new FileWrites(report => {
    reports.push(report);
    queueMicrotask(() => writes.write(late, 'text'));
  });
  writes.write(join(folder, 'file/in no folder'), '');
  await writes.flush();
  expect(reports).toHaveLength(1);
  expect(await readFile(late, 'utf8')).toBe('text');
});

test('what the disk has refused is written once it takes something again', async () => {
  const folder = makeFolder();
  const [settings, scenes, other] = ['a/settings', 'b/scenes', 'other'].map(it => join(folder, it));
  for (const name of ['a', 'b']) await writeFile(join(folder, name), 'in the way');
  const reports: string[] = [];
  const writes = new FileWrites(report => reports.push(report));
  writes.write(settings, 'old');
  await writes.flush();
  writes.write(settings, 'new');
  writes.write(scenes, 'left to its owner');
  await expect(writes.confirmFile(scenes)).rejects.toThrow();
  writes.write(other, 'text');
  await expect(writes.confirm()).rejects.toThrow(settings);
  expect(reports).toEqual([settings, scenes].map(path => expect.stringContaining(path)));

  for (const name of ['a', 'b']) await rm(join(folder, name));
  writes.write(other, 'more');
  await writes.confirm();
  expect(await readFile(settings, 'utf8')).toBe('new');
  expect(writes.exists(scenes)).toBe(false);
});
