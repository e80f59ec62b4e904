import { createWriteStream } from 'node:fs';
import { readdir, rename, rm } from 'node:fs/promises';
import { join, relative } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { importArchiver } from './heavy-libraries';

/** Packs what `dir` holds. The archive appears whole or not at all; an earlier one stays until then. */
export async function createZip(path: string, { dir }: { dir: string }): Promise<void> {
  const entries = await readdir(dir, { recursive: true, withFileTypes: true });
  const archive = new (await importArchiver()).ZipFile();
  const output = archive.outputStream as Readable;
  archive.on('error', error => output.destroy(error));
  for (const entry of entries) {
    const file = join(entry.parentPath, entry.name);
    if (entry.isDirectory()) archive.addEmptyDirectory(relative(dir, file));
    else archive.addFile(file, relative(dir, file), { compressionLevel: 9 });
  }
  archive.end();

  const unfinished = `${path}.part`;
  try {
    await pipeline(output, createWriteStream(unfinished, { flush: true }));
    await rename(unfinished, path);
  } catch (error) {
    await rm(unfinished, { force: true });
    throw error;
  }
}
