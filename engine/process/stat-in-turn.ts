import type { Stats } from 'node:fs';
import { stat } from 'node:fs/promises';
import { dirname } from 'node:path';

/** The last one of each folder. */
const looks = new Map<string, Promise<unknown>>();

/**
 * As `stat`, one after the other in each folder: on a share that is away none ever ends, and each holds one of
 * the threads that also write the recording. Whoever opens a user's file looks at it first, and so waits here.
 */
export function statInTurn(file: string): Promise<Stats> {
  const folder = dirname(file);
  const result = (looks.get(folder) ?? Promise.resolve()).then(() => stat(file));
  const settled = result
    .catch(() => {})
    .then(() => {
      if (looks.get(folder) === settled) looks.delete(folder);
    });
  looks.set(folder, settled);
  return result;
}
