import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { getStartRecord } from 'shell/client/ipc';

/** Nine digits that another build of the program doesn't have. Not for pages. */
export function getBuildId(applicationFolder = getStartRecord().paths.app): string {
  try {
    return readFileSync(join(applicationFolder, 'dist/stamp'), 'utf8').slice(0, 9);
  } catch {
    return ''; // run from its sources, as tests do
  }
}
