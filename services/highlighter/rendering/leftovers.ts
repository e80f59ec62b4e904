import { readdir, readFile, rm } from 'node:fs/promises';
import { pmap } from 'util/pmap';
import { sleep } from 'util/time';
import type { RenderingOrder } from './plan';

const patienceMs = 5000;

/** One that has ended has no command any more. */
async function findProcessesNaming(folder: string): Promise<number[]> {
  const ids = (await readdir('/proc')).map(Number).filter(Boolean);
  const readCommand = (id: number) => readFile(`/proc/${id}/cmdline`).catch(() => null);
  const commands = await pmap(ids, readCommand, { concurrency: 64 });
  return ids.filter((_, index) => commands[index]?.includes(`${folder}/`));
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
