import { spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { closeSync, openSync, rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { sleep } from 'util/time';

/** One studio runs for each user-data folder. Others hand their command lines over to it. */
export interface SingleInstance {
  /**
   * From now on, including the starts that are waiting. The folder must exist. The listener answers
   * whether it takes the start; one that it doesn't take asks again, until a later listener does or
   * this studio has ended.
   */
  onSecondStart(listener: (argv: string[]) => boolean): Promise<void>;
  /** Lets another studio start while this process still ends. */
  release(): void;
}

const taken = 'taken';
/** One that has only just started needs a moment until it listens. */
const maxSilence = 20;

/** Null when another studio runs, which has then taken the command line. */
export async function takeSingleInstance(
  folder: string,
  argv: string[],
): Promise<SingleInstance | null> {
  for (let silence = 0; silence < maxSilence; ) {
    const instance = await takeLock(folder);
    if (instance) return instance;
    const answer = await handOver(folder, argv).catch(() => null);
    if (answer === taken) return null;
    if (answer === null) silence++;
    await sleep(100);
  }
  throw new Error('The studio is running already, but it does not answer.');
}

/** Only its owner may open it, so that nobody else can hold it. */
export const lockName = 'instance.lock';

async function takeLock(folder: string): Promise<SingleInstance | null> {
  const lock = openSync(join(folder, lockName), 'a', 0o600);
  // The lock is that of what this process has open: the system frees it with the process, however that ends.
  const { status, error, stderr } = spawnSync('flock', ['--nonblock', '3'], {
    stdio: ['ignore', 'ignore', 'pipe', lock],
    encoding: 'utf8',
  });
  if (status !== 0) closeSync(lock);
  if (status === 1) return null;
  if (status !== 0) throw error ?? new Error(stderr);

  let starts: Server | undefined;
  let listener: (argv: string[]) => boolean;
  return {
    async onSecondStart(newListener) {
      listener = newListener;
      if (starts) return;
      starts = createServer({ allowHalfOpen: true }, socket => {
        let message = '';
        socket.setEncoding('utf8');
        socket.on('data', part => {
          message += part;
        });
        socket.on('error', () => {});
        // Nothing is said by a start that was ended meanwhile.
        socket.on('end', () => socket.end(message && listener(JSON.parse(message)) ? taken : ''));
      });
      await withSocketPath(folder, async path => {
        rmSync(path, { force: true });
        starts!.listen(path).unref();
        await once(starts!, 'listening');
      });
    },
    release() {
      closeSync(lock);
      starts?.close();
    },
  };
}

/** What the running studio answers; fails while none listens. */
function handOver(folder: string, argv: string[]): Promise<string> {
  return withSocketPath(folder, async path => {
    const socket = connect(path);
    await once(socket, 'connect');
    socket.end(JSON.stringify(argv));
    return text(socket);
  });
}

/** Paths of sockets are limited to 107 bytes, those of folders are not. */
async function withSocketPath<T>(folder: string, use: (path: string) => Promise<T>): Promise<T> {
  const handle = openSync(folder, 'r');
  try {
    return await use(`/proc/self/fd/${handle}/instance`);
  } finally {
    closeSync(handle);
  }
}
