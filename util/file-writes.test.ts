import { readFile, writeFile } from 'node:fs/promises';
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
