import { spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { open, realpath, rename, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { askDisk } from 'util/ask-disk';
import { ensureFolder } from 'util/ensure-folder';
import { settlesWithin } from 'util/time';
import { idleCommand } from '../idle-process';
import { FrameWriteError, fromFailure } from './errors';
import { removeLeftovers } from './leftovers';
import type { RenderingOrder, RenderingReport } from './plan';

interface RenderingJob extends Omit<RenderingOrder, 'output' | 'workFolder'> {
  target: string;
  isCancelled(): boolean;
  onSoundDone(): void;
  onProgress(frames: number): void;
}

const cancelCheckMs = 50;

/** Busy processors can keep an idle process waiting: after that the worker does its cleaning up. */
const endsWithinMs = 1000;

/** From a file of the worker's bundle. */
const bundledEntry = () => join(dirname(fileURLToPath(import.meta.url)), '../rendering/main.js');

/**
 * For the process and its ffmpeg commands. Left to itself, the C library gives the memory of each frame
 * back to the system, and fetches it again page by page.
 */
const memorySettings = [`mmap_threshold=${2 ** 25}`, `trim_threshold=${2 ** 27}`, 'hugetlb=1']
  .map(setting => `glibc.malloc.${setting}`)
  .join(':');

/** It outlives the worker by as long as it needs to clean up. */
function startProcess() {
  const [program, ...args] = idleCommand;
  const entry = process.env.TARVO_RENDERING_ENTRY || bundledEntry();
  const child = spawn(program, [...args, process.execPath, entry], {
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
    env: { GLIBC_TUNABLES: memorySettings, ...process.env },
  });
  for (const stream of [child.stdout, child.stderr]) {
    stream?.on('data', text => console.log(`Rendering: ${`${text}`.trim()}`));
  }
  const ended = new Promise<string>(resolve => {
    child.on('error', error => resolve(error.message));
    child.on('exit', (code, signal) => resolve(`${signal ?? code}`));
  });
  async function end() {
    if (child.connected) child.disconnect();
    if (!(await settlesWithin(endsWithinMs, ended))) child.kill('SIGKILL');
    await ended;
  }
  return { child, ended, end };
}

/** Else its name or its folder would be refused only when the reel is finished. */
async function tryToMake(path: string) {
  try {
    await (await open(path, 'wx')).close();
    await rm(path);
  } catch (error) {
    const isThere = (error as NodeJS.ErrnoException).code === 'EEXIST';
    if (!isThere || (await stat(path)).isDirectory()) throw error;
  }
}

const prepareTarget = (path: string) =>
  askDisk(dirname(path), async () => {
    const target = await realpath(path).catch(() => path);
    // The system's folder for videos need not be there.
    await ensureFolder(dirname(target));
    await tryToMake(target);
    return target;
  });

/**
 * Has a process of its own render the reel. The target is replaced when the reel is whole, and stays as
 * it was after a failure or a cancel. Says whether it was replaced, once nothing else is left.
 */
export async function renderInProcess(job: RenderingJob): Promise<boolean> {
  const { clips, totalFrames, options, music } = job;
  const target = await prepareTarget(job.target).catch(error => {
    throw new FrameWriteError(job.target, error);
  });
  const name = `reel-${randomBytes(5).toString('hex')}`;
  const output = join(dirname(target), `.${name}.partial`);
  const workFolder = join(tmpdir(), name);
  const order: RenderingOrder = { clips, totalFrames, options, music, output, workFolder };

  const { child, ended, end } = startProcess();
  let watch: NodeJS.Timeout | undefined;
  try {
    await new Promise<void>((resolve, reject) => {
      watch = setInterval(() => job.isCancelled() && resolve(), cancelCheckMs);
      ended.then(how => reject(new Error(`The rendering process ended (${how})`)));
      child.on('message', (message: RenderingReport) => {
        if (message.report === 'sound-done') job.onSoundDone();
        else if (message.report === 'progress') job.onProgress(message.frames);
        else if (message.report === 'failed') reject(fromFailure(message.failure));
        else resolve();
      });
      child.send(order);
    });
    if (job.isCancelled()) return false;
    await rename(output, target).catch(error => {
      throw new FrameWriteError(target, error);
    });
    return true;
  } finally {
    clearInterval(watch);
    child.removeAllListeners('message');
    await end();
    await removeLeftovers(order);
  }
}
