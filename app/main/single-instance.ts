import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { closeSync, openSync, rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

/** One studio runs for each user-data folder. Others hand their command lines over to it. */
export interface SingleInstance {
  /** From now on, including the starts that are waiting. The folder must exist. */
  onSecondStart(listener: (argv: string[]) => void): Promise<void>;
  /** Lets another studio start while this process still ends. */
  release(): void;
}

/** Null when another studio runs. */
export async function takeSingleInstance(folder: string): Promise<SingleInstance | null> {
  // The system frees such a name with the process, however that ends. Other users of the machine
  // can reach it, so nothing is said there: command lines take a socket inside the folder.
  const name = createHash('sha256').update(`${process.getuid?.()} ${resolve(folder)}`);
  const lock = createServer(socket => socket.destroy());
  if (!(await listen(lock, `\0tarvo-${name.digest('hex')}`))) return null;

  let starts: Server | undefined;
  return {
    async onSecondStart(listener) {
      starts = createServer({ allowHalfOpen: true }, socket => {
        let text = '';
        socket.setEncoding('utf8');
        socket.on('data', part => {
          text += part;
        });
        socket.on('error', () => {});
        socket.on('end', () => {
          socket.end();
          listener(JSON.parse(text));
        });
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

/** Settled once the running studio has taken the command line; false when it does not answer. */
export async function handOver(folder: string, argv: string[]): Promise<boolean> {
  for (let attempt = 0; attempt < 20; attempt++) {
    try {
      await withSocketPath(folder, async path => {
        const socket = connect(path);
        await once(socket, 'connect');
        socket.end(JSON.stringify(argv));
        await once(socket.resume(), 'close');
      });
      return true;
    } catch {
      // It has only just started.
      await wait(100);
    }
  }
  return false;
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
