import { existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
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

/** Of processes that could not tidy up. */
export function removeLeftovers() {
  for (const name of readdirSync(parent)) {
    if (!name.startsWith(prefix) || isRunning(Number.parseInt(name.slice(prefix.length), 10)))
      continue;
    try {
      rmSync(join(parent, name), { recursive: true });
    } catch {
      // It is another user's.
    }
  }
}
