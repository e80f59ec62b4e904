import { readFile } from 'node:fs/promises';
import { imageSizeFromFile } from 'image-size/fromFile';
import { statInTurn } from './stat-in-turn';

/**
 * Gives its size. An app or a theme can name any path: a device has no end, and a pipe would hold
 * one of the few threads that also write the recording.
 */
export async function requireOrdinaryFile(path: string): Promise<number> {
  const stats = await statInTurn(path);
  if (!stats.isFile()) throw new Error('It is not an ordinary file');
  return stats.size;
}

/** What the kernel makes up has no size, and may have no end either. */
export async function readPictureFile(path: string): Promise<Buffer> {
  if ((await requireOrdinaryFile(path)) === 0) throw new Error('It is empty');
  return await readFile(path);
}

/** As it is to be seen: cameras turn a picture by a note in its file. */
export async function sizeOfPictureFile(path: string) {
  await requireOrdinaryFile(path);
  const { width, height, orientation = 1 } = await imageSizeFromFile(path);
  // From the fifth on, it lies on its side.
  return orientation >= 5 ? { width: height, height: width } : { width, height };
}
