import { Worker } from 'node:worker_threads';
import type { DecodedPicture } from './decode-picture';

export interface PictureQuestion {
  id: number;
  /** A file, or the browser's picture of a page. */
  source: string | Uint8Array;
}

interface Answer {
  id: number;
  picture?: DecodedPicture;
  error?: string;
}

/** Reads pictures in a thread of its own, one after the other, so that few lie in memory at once. */
export function createPictureReader<Source extends string | Uint8Array>(
  threadFile: URL,
): (source: Source) => Promise<DecodedPicture> {
  let thread: Worker | null = null;
  let last: Promise<unknown> = Promise.resolve();
  let lastId = 0;

  function start() {
    const started = new Worker(threadFile);
    started.unref();
    const forget = () => {
      if (thread === started) thread = null;
    };
    started.on('error', forget);
    started.on('exit', forget);
    return started;
  }

  function ask(source: Source): Promise<DecodedPicture> {
    thread ??= start();
    const asked = thread;
    const id = ++lastId;
    return new Promise((resolve, reject) => {
      const finish = () => {
        asked.off('message', onMessage);
        asked.off('exit', onExit);
      };
      const onMessage = (answer: Answer) => {
        if (answer.id !== id) return;
        finish();
        if (answer.picture) resolve(answer.picture);
        else reject(new Error(answer.error));
      };
      const onExit = () => {
        finish();
        reject(new Error('It ended the thread that decodes pictures'));
      };
      asked.on('message', onMessage);
      asked.on('exit', onExit);
      asked.postMessage({ id, source } satisfies PictureQuestion);
    });
  }

  return source => {
    const picture = last.then(() => ask(source));
    last = picture.catch(() => {});
    return picture;
  };
}
