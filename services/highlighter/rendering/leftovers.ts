import { readdir, readFile, rm } from 'node:fs/promises';
import { sleep } from 'util/time';
import type { RenderingOrder } from './plan';

const patienceMs = 5000;

/** One that has ended has no command any more. */
async function findProcessesNaming(folder: string): Promise<number[]> {
  const found: number[] = [];
  for (const id of (await readdir('/proc')).map(Number).filter(Boolean)) {
    const command = await readFile(`/proc/${id}/cmdline`).catch(() => null);
    if (command?.includes(`${folder}/`)) found.push(id);
  }
  return found;
}

function kill(id: number) {
  try {
    process.kill(id, 'SIGKILL');
  } catch {
    // It has just ended.
  }
}

/**
 * Removes the files of a rendering. What could write them again goes first: the encoder and each of
 * the browser's processes name the work folder in their commands, also when they have lost their parent.
 */
export async function removeLeftovers({
  workFolder,
  output,
}: Pick<RenderingOrder, 'workFolder' | 'output'>) {
  for (const limit = performance.now() + patienceMs; performance.now() < limit; await sleep(20)) {
    const running = await findProcessesNaming(workFolder);
    if (running.length === 0) break;
    running.forEach(kill);
  }
  for (const path of [output, workFolder]) {
    await rm(path, { recursive: true, force: true, maxRetries: 5 }).catch(error =>
      console.warn(`Can't remove ${path}:`, error),
    );
  }
}
