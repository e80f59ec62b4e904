import { Worker } from 'node:worker_threads';
import type { DecodedPicture, ReadPicture } from './decode-picture';

interface Answer {
  id: number;
  picture?: DecodedPicture;
  error?: string;
}

/** Reads pictures in a thread of its own, one after the other, so that few lie in memory at once. */
export function createPictureReader(threadFile: URL): ReadPicture {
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

  function ask(file: string): Promise<DecodedPicture> {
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
      asked.postMessage({ id, file });
    });
  }

  return file => {
    const picture = last.then(() => ask(file));
    last = picture.catch(() => {});
    return picture;
  };
}
