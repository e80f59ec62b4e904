import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { closeSync, openSync, rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { resolve } from 'node:path';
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

async function takeLock(folder: string): Promise<SingleInstance | null> {
  // The system frees such a name with the process, however that ends. Other users of the machine
  // can reach it, so nothing is said there: command lines take a socket inside the folder.
  const name = createHash('sha256').update(`${process.getuid?.()} ${resolve(folder)}`);
  const lock = createServer(socket => socket.destroy());
  if (!(await listen(lock, `\0tarvo-${name.digest('hex')}`))) return null;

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
      await withSocketPath(folder, path => {
        rmSync(path, { force: true });
        return listen(starts!, path);
      });
    },
    release() {
      lock.close();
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

async function listen(server: Server, path: string): Promise<boolean> {
  server.listen(path).unref();
  try {
    await once(server, 'listening');
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EADDRINUSE') return false;
    throw error;
  }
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
