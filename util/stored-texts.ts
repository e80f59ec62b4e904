import { mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setAside } from './set-aside';

// One file a key, so that a damaged file costs one key only.
const suffix = '.txt';

export const storedTextPath = (folder: string, key: string) =>
  join(folder, encodeURIComponent(key) + suffix);

/** All texts of the folder by key. */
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
      setAside(join(folder, name), error, report);
    }
  }
  return texts;
}
