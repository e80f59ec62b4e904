import type { ChildProcess } from 'node:child_process';
import { FFMPEG_EXE } from './constants';
import { spawnIdle } from './idle-process';

export type FfmpegArguments = (string | number)[];

export interface FfmpegRun {
  process: ChildProcess;
  /** Rejects with ffmpeg's last words when it has failed or was killed. */
  ended: Promise<void>;
}

const keptCharacters = 2000;

/** When the disk is full only at the end of a file, ffmpeg says so and ends with code 0. */
const lateFailure = /Error (writing trailer|closing file)/;

/** So that no name is taken for an option or a protocol. */
export const asFile = (path: string) => `file:${path}`;

/** At idle priority. Who asks for the output as a pipe has to read it. */
export function startFfmpeg(args: FfmpegArguments, pipe?: 'input' | 'output'): FfmpegRun {
  const process = spawnIdle(FFMPEG_EXE, ['-v', 'error', '-nostdin', ...args.map(String)], {
    stdio: [pipe === 'input' ? 'pipe' : 'ignore', pipe === 'output' ? 'pipe' : 'ignore', 'pipe'],
  });
  let complaints = '';
  process.stderr?.on('data', text => {
    complaints = (complaints + text).slice(-keptCharacters);
  });
  // A broken pipe only says that it is ending, which `ended` reports.
  process.stdin?.on('error', () => {});
  const ended = new Promise<void>((resolve, reject) => {
    process.on('error', reject);
    process.on('close', (code, signal) => {
      if (code === 0 && !lateFailure.test(complaints)) resolve();
      else reject(new Error(`ffmpeg failed (${signal ?? code}) ${complaints}`.trim()));
    });
  });
  // Its owner may ask later, or no longer care.
  ended.catch(() => {});
  return { process, ended };
}
