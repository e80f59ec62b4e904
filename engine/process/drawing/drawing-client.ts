import { Worker } from 'node:worker_threads';
import { within } from 'util/time';
import { sizeOfPictureFile } from '../ordinary-file';
import { statInTurn } from '../stat-in-turn';
import { askProcess, errorOf } from './ask-process';
import type { Drawing } from './drawing';
import type { Answer, Question } from './tasks';

/** A file on a disk that no longer answers must not hold up all others. */
const longestWaitMs = 20_000;
/** A picture with more takes long enough for others to notice. */
const largePixels = 10_000_000;

type Ask = (question: Question) => Promise<unknown>;

/** One task after the other, so that few pictures lie in memory at once. */
function inTurn(ask: Ask) {
  let last: Promise<unknown> = Promise.resolve();
  let lastId = 0;
  return <Task extends keyof Drawing>(task: Task, ...values: Parameters<Drawing[Task]>) => {
    const before = last;
    const result = before.then(() => ask({ id: ++lastId, task, values }));
    // Without the picture, which would stay in memory until the next task.
    last = before.then(() => within(longestWaitMs, result)).then(nothing, nothing);
    return result as ReturnType<Drawing[Task]>;
  };
}

const nothing = () => {};

class DrawingThread {
  private worker: Worker | null = null;

  constructor(
    private readonly file: URL,
    private readonly givesWay: boolean,
  ) {}

  ask(question: Question): Promise<unknown> {
    this.worker ??= this.start();
    const { worker } = this;
    return new Promise((resolve, reject) => {
      const finish = () => {
        worker.off('message', onMessage);
        worker.off('exit', onExit);
      };
      const onMessage = (answer: Answer) => {
        if (answer.id !== question.id) return;
        finish();
        if (answer.error === undefined) resolve(answer.picture);
        else reject(errorOf(answer));
      };
      const onExit = () => {
        finish();
        reject(new Error('It ended the thread that draws'));
      };
      worker.on('message', onMessage);
      worker.on('exit', onExit);
      worker.postMessage(question);
    });
  }

  private start(): Worker {
    const worker = new Worker(this.file, { workerData: { givesWay: this.givesWay } });
    worker.unref();
    const forget = () => {
      if (this.worker === worker) this.worker = null;
    };
    worker.on('error', forget);
    worker.on('exit', forget);
    return worker;
  }
}

/** The same functions as `drawing`, carried out beside the thread that composes. */
export function drawElsewhere(threadFile: URL, processFile: URL): Drawing {
  const inThread = ({ givesWay = false } = {}) => {
    const thread = new DrawingThread(threadFile, givesWay);
    return inTurn(question => thread.ask(question));
  };
  const files = inThread();
  const largeFiles = inTurn(question => askProcess(processFile, question));
  // Texts change while they are seen: they wait neither for files nor for pages.
  const texts = inThread();
  const pages = inThread({ givesWay: true });
  const forFile = async (file: string | Uint8Array) =>
    typeof file === 'string' && (await isLarge(file)) ? largeFiles : files;
  return {
    decodeFrame: png => pages('decodeFrame', png),
    decodePicture: async file => (await forFile(file))('decodePicture', file),
    drawPlaceholder: async (file, message, size) =>
      (await forFile(file))('drawPlaceholder', file, message, size),
    drawText: async (text, style) => {
      // From a share that is away it would hold the thread, and with that all other texts.
      if (style.fontFile) await statInTurn(style.fontFile).catch(() => {});
      return texts('drawText', text, style);
    },
  };
}

async function isLarge(file: string): Promise<boolean> {
  const size = await sizeOfPictureFile(file).catch(() => null);
  return size !== null && size.width * size.height > largePixels;
}
