import { createReadStream, createWriteStream } from 'node:fs';
import { readdir, rename, rm } from 'node:fs/promises';
import { join, relative } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ZipFile } from 'yazl';
import { importArchiver } from './heavy-libraries';

const compression = { compressionLevel: 9 };

/** Contents by their names in the archive. */
export type ZipEntries = Map<string, Buffer>;

interface ZipOptions {
  /** Links in it stand for their files. */
  dir: string;
  /** What the caller hears of a file that can't be read. */
  describeFailure?: (file: string, error: Error) => Error;
}

/** Packs what `dir` holds. The archive appears whole or not at all; an earlier one stays until then. */
export async function createZip(
  path: string,
  { dir, describeFailure = (_, error) => error }: ZipOptions,
): Promise<void> {
  const entries = await readdir(dir, { recursive: true, withFileTypes: true });
  await writeArchive(path, archive => {
    for (const entry of entries) {
      const file = join(entry.parentPath, entry.name);
      if (entry.isDirectory()) archive.addEmptyDirectory(relative(dir, file));
      else {
        // By its path, the package would refuse a file that changes until its turn.
        archive.addReadStreamLazy(relative(dir, file), compression, take => {
          const content = createReadStream(file);
          content.on('error', error => archive.emit('error', describeFailure(file, error)));
          take(null, content);
        });
      }
    }
  });
}

/** The same for contents that lie in no file. */
export const createZipOf = (path: string, entries: ZipEntries) =>
  writeArchive(path, archive => {
    for (const [name, content] of entries) archive.addBuffer(content, name, compression);
  });

async function writeArchive(path: string, fill: (archive: ZipFile) => void) {
  const archive = new (await importArchiver()).ZipFile();
  const output = archive.outputStream as Readable;
  archive.on('error', error => output.destroy(error));
  fill(archive);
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
