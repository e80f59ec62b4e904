import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { startWorker } from 'services/core/worker.fixture';
import type { FileManagerService } from 'services/file-manager';
import { makeFolder } from 'test/helpers/folder';
import { beforeEach, expect, test, vi } from 'vitest';

let files: FileManagerService;
let folder: string;

beforeEach(async () => {
  const worker = await startWorker(() => [import('services/file-manager')]);
  files = worker.getService<FileManagerService>('FileManagerService');
  folder = makeFolder();
});

test('reads see what is still on its way to the disk, and refuse what is no JSON', async () => {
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

test('a copy is there at once, and holds what its source held then', async () => {
  const [source, first, second] = ['source', 'first', 'second'].map(name => join(folder, name));
  await writeFile(source, 'old');
  files.copy(source, first);
  files.write(source, 'new');
  files.copy(first, second);
  expect([files.read(first), await files.exists(second)]).toEqual(['old', true]);
  await files.flushAll();
  expect(await readFile(second, 'utf8')).toBe('old');
});

test('all who wait hear of what could not be written, and the rest is written', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const file = join(folder, 'file');
  files.write(file, 'text');
  files.write(join(file, 'in no folder'), '');
  const waits = [files.flushAll(), files.flushAll()];
  await Promise.all(waits.map(wait => expect(wait).rejects.toThrow('in no folder')));
  expect(await readFile(file, 'utf8')).toBe('text');
  await expect(files.flushAll()).rejects.toThrow('in no folder');
  await rm(file);
  await files.flushAll();

  files.copy(join(folder, 'missing'), join(folder, 'copy'));
  await expect(files.flushAll()).rejects.toThrow('ENOENT');
  expect(await files.exists(join(folder, 'copy'))).toBe(false);
  await files.flushAll();
});
