import { mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

// One file a key, so that a damaged file costs one key only.
const suffix = '.txt';

export const storedTextPath = (folder: string, key: string) =>
  join(folder, encodeURIComponent(key) + suffix);

/** All texts of the folder by key. A file that can't be read is left out and reported. */
export function readStoredTexts(
  folder: string,
  report: (message: string) => void,
): Record<string, string> {
  const texts: Record<string, string> = {};
  mkdirSync(folder, { recursive: true });
  for (const name of readdirSync(folder)) {
    if (!name.endsWith(suffix)) continue;
    try {
      const key = decodeURIComponent(name.slice(0, -suffix.length));
      texts[key] = readFileSync(join(folder, name), 'utf8');
    } catch (error) {
      report(`The stored text ${name} can't be read: ${error}`);
    }
  }
  return texts;
}
