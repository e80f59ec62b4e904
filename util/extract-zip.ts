import { createWriteStream } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { openPromise } from 'yauzl';

/**
 * Unpacks an archive, whoever made it. Nothing gets outside of `dir`: the reader refuses names that lead
 * there, and a link becomes a plain file.
 */
export async function extractZip(path: string, { dir }: { dir: string }): Promise<void> {
  const archive = await openPromise(path);
  try {
    await mkdir(dir, { recursive: true });
    for await (const entry of archive.eachEntry()) {
      const target = join(dir, entry.fileName);
      const isFolder = entry.fileName.endsWith('/');
      await mkdir(isFolder ? target : dirname(target), { recursive: true });
      if (isFolder) continue;
      await pipeline(await archive.openReadStreamPromise(entry), createWriteStream(target));
    }
  } finally {
    archive.close();
  }
}
