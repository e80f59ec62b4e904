import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { promisify } from 'node:util';
import { sleep } from 'util/time';

const run = promisify(execFile);

/** A writer completes its file as soon as it notices that nothing more comes. */
const writerEndsWithinMs = 10_000;

/** The length of a recording whose engine is gone, once its writer has ended. Null when nothing of it plays. */
export async function measureCutOffFile(file: string, writer: number): Promise<number | null> {
  const limit = performance.now() + writerEndsWithinMs;
  while (performance.now() < limit && (await isRunning(writer))) await sleep(50);
  const command = ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0'];
  const probed = await run('ffprobe', [...command, `file:${file}`], { timeout: 60_000 }).catch(
    () => null,
  );
  const durationMs = Math.round(Number(probed?.stdout) * 1000);
  return durationMs > 0 ? durationMs : null;
}

/** One that has ended can stay listed until somebody fetches its result, but without a command. */
const isRunning = (id: number) =>
  readFile(`/proc/${id}/cmdline`).then(
    command => command.length > 0,
    () => false,
  );
