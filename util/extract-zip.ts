import { constants, createWriteStream } from 'node:fs';
import { mkdir, rm, statfs } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { crc32 } from 'node:zlib';
import { type Entry, openPromise, type ZipFile } from 'yauzl';

const mostEntries = 20_000;
/** What has to stay free for recordings and collections. */
const reserveBytes = 2 ** 28;

/**
 * Unpacks an archive, whoever made it. Nothing gets outside of `dir`: the reader refuses names that lead
 * there, and a link becomes a plain file. After a failure `dir` is gone, unless it was there before.
 */
export async function extractZip(
  path: string,
  { dir, refuseLinks = false }: { dir: string; refuseLinks?: boolean },
): Promise<void> {
  const archive = await openPromise(path, { autoClose: false });
  let isNew = false;
  try {
    isNew = (await mkdir(dir, { recursive: true })) !== undefined;
    for (const [target, entry] of await listEntries(archive, dir)) {
      if (refuseLinks && isLink(entry))
        throw new Error(`${entry.fileName} in the archive is a link`);
      const isFolder = entry.fileName.endsWith('/');
      await mkdir(isFolder ? target : dirname(target), { recursive: true });
      if (isFolder) continue;
      const content = await archive.openReadStreamPromise(entry);
      await pipeline(content, compareChecksum(entry), createWriteStream(target));
    }
  } catch (error) {
    if (isNew) await rm(dir, { recursive: true, force: true });
    throw error;
  } finally {
    archive.close();
  }
}

/** By the path that each will have. The reader sees to it that none is larger than it claims. */
async function listEntries(archive: ZipFile, dir: string): Promise<Map<string, Entry>> {
  if (archive.entryCount > mostEntries) throw new Error('The archive holds too many files');
  const entries = new Map<string, Entry>();
  let bytes = 0;
  for await (const entry of archive.eachEntry()) {
    const target = join(dir, entry.fileName);
    if (entries.has(target)) throw new Error(`The archive holds ${entry.fileName} twice`);
    entries.set(target, entry);
    bytes += entry.uncompressedSize;
  }
  const { bavail, bsize } = await statfs(dir);
  if (bytes > bavail * bsize - reserveBytes)
    throw new Error('The disk has no room for the archive');
  return entries;
}

/** The upper half of the attributes is the file's mode. */
const isLink = (entry: Entry) =>
  ((entry.externalFileAttributes >>> 16) & constants.S_IFMT) === constants.S_IFLNK;

const compareChecksum = (entry: Entry) =>
  async function* (chunks: AsyncIterable<Buffer>) {
    let sum = 0;
    for await (const chunk of chunks) {
      sum = crc32(chunk, sum);
      yield chunk;
    }
    if (sum !== entry.crc32) throw new Error(`${entry.fileName} in the archive is damaged`);
  };
