import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { startWorker } from 'services/core/worker.fixture';
import type { FileManagerService } from 'services/file-manager';
import { makeFolder } from 'test/helpers/folder';
import { expect, test } from 'vitest';

test('reads see what is still on its way to the disk, and refuse what is no JSON', async () => {
  const worker = await startWorker(() => [import('services/file-manager')]);
  const files = worker.getService<FileManagerService>('FileManagerService');
  const folder = makeFolder();
  const path = join(folder, 'new folder/manifest.json');
  files.write(path, '{"a":1}');
  files.write(path, '{"a":2}');
  files.copy(path, join(folder, 'copy.json'));
  expect(files.read(path, { validateJSON: true })).toBe('{"a":2}');
  expect(await files.exists(path)).toBe(true);
  await files.flushAll();
  expect(await readFile(path, 'utf8')).toBe('{"a":2}');
  expect(await readFile(join(folder, 'copy.json'), 'utf8')).toBe('{"a":2}');

  await writeFile(path, '{"a":');
  expect(files.read(path)).toBe('{"a":');
  expect(() => files.read(path, { validateJSON: true, retries: 2 })).toThrow('JSON');
  expect(() => files.read(join(folder, 'missing'))).toThrow('ENOENT');
});
