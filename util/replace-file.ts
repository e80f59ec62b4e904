import { open, realpath, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { fitFileName, mostBytesElsewhere } from './fit-file-name';

/**
 * Writes beside the file and then renames, so that it is either the old one or whole. (The package
 * for this takes a write that a full disk has cut short for a complete one.) One at a time for a path. A new
 * file gets that mode.
 */
export async function replaceFile(path: string, content: string | Uint8Array, mode?: number) {
  const target = await realpath(path).catch(() => path);
  const old = await stat(target).catch(() => null);
  // A user can give it the longest name that a disk takes.
  const partialName = fitFileName(basename(target), '.partial', mostBytesElsewhere);
  const partial = join(dirname(target), partialName);
  try {
    const file = await open(partial, 'w', old?.mode ?? mode);
    try {
      await file.writeFile(content);
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(partial, target);
  } catch (error) {
    await rm(partial, { force: true });
    throw error;
  }
}
