import { Worker } from 'node:worker_threads';
import { within } from 'util/time';
import type { DecodedPicture } from './decode-picture';
import type { Drawing } from './drawing';

export interface Question {
  id: number;
  task: keyof Drawing;
  values: unknown[];
}

export interface Answer {
  id: number;
  picture?: DecodedPicture | null;
  error?: string;
}

/** A file on a disk that no longer answers must not hold up all others. */
const longestWaitMs = 20_000;

/** A thread that does one task after the other, so that few pictures lie in memory at once. */
class DrawingThread {
  private worker: Worker | null = null;
  private last: Promise<unknown> = Promise.resolve();
  private lastId = 0;

  constructor(private readonly file: URL) {}

  do(task: keyof Drawing, values: unknown[]): Promise<unknown> {
    const { last } = this;
    const result = last.then(() => this.ask(task, values));
    this.last = last.then(() => within(longestWaitMs, result)).catch(() => {});
    return result;
  }

  private ask(task: keyof Drawing, values: unknown[]): Promise<unknown> {
    this.worker ??= this.start();
    const { worker } = this;
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      const finish = () => {
        worker.off('message', onMessage);
        worker.off('exit', onExit);
      };
      const onMessage = (answer: Answer) => {
        if (answer.id !== id) return;
        finish();
        if (answer.error === undefined) resolve(answer.picture);
        else reject(new Error(answer.error));
      };
      const onExit = () => {
        finish();
        reject(new Error('It ended the thread that draws'));
      };
      worker.on('message', onMessage);
      worker.on('exit', onExit);
      worker.postMessage({ id, task, values } satisfies Question);
    });
  }

  private start(): Worker {
    const worker = new Worker(this.file);
    worker.unref();
    const forget = () => {
      if (this.worker === worker) this.worker = null;
    };
    worker.on('error', forget);
    worker.on('exit', forget);
    return worker;
  }
}

/** The same functions as `drawing`, carried out in other threads. */
export function drawInThreads(file: URL): Drawing {
  const files = new DrawingThread(file);
  // Texts and pages change while they are seen: they don't wait for large files.
  const live = new DrawingThread(file);
  const within =
    (thread: DrawingThread, task: keyof Drawing) =>
    (...values: unknown[]) =>
      thread.do(task, values) as Promise<never>;
  return {
    decodeFrame: within(live, 'decodeFrame'),
    decodePicture: within(files, 'decodePicture'),
    drawPlaceholder: within(files, 'drawPlaceholder'),
    drawText: within(live, 'drawText'),
  };
}
