import Fuse, { type FuseOptionKey } from 'fuse.js';
import { toPlain } from 'util/plain-text';

function readPlain(entry: unknown, path: string | string[]) {
  const found = Fuse.config.getFn(entry, path);
  return typeof found === 'string' ? toPlain(found) : found?.map(toPlain);
}

/** The best match first. It may lack accents, have a slip, and stand anywhere in a text. */
export function findSimilar<Entry>(
  entries: Entry[],
  text: string,
  keys: FuseOptionKey<Entry>[],
  threshold = 0.3,
): Entry[] {
  // Or only the first words would count.
  const ignoreLocation = true;
  const index = new Fuse(entries, { keys, threshold, ignoreLocation, getFn: readPlain });
  return index.search(toPlain(text)).map(({ item }) => item);
}
