import { existsSync, lstatSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** In memory, where there is such a place. */
const parent = existsSync('/dev/shm') ? '/dev/shm' : tmpdir();
const prefix = 'tarvo-pictures-';

/** For pictures of the user's screen, which nobody else may read. It names its process. */
export const makePictureFolder = () => mkdtempSync(join(parent, `${prefix}${process.pid}-`));

function isRunning(id: number): boolean {
  try {
    return process.kill(id, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== 'ESRCH';
  }
}

/**
 * Of processes that could not tidy up. Other users can put folders here too, and links in their place
 * while they are being removed.
 */
export function removeLeftovers() {
  for (const name of readdirSync(parent)) {
    if (!name.startsWith(prefix) || isRunning(Number.parseInt(name.slice(prefix.length), 10)))
      continue;
    const path = join(parent, name);
    try {
      if (lstatSync(path).uid === process.getuid?.()) rmSync(path, { recursive: true });
    } catch {
      // Another engine was quicker.
    }
  }
}
