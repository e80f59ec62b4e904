import { dirname } from 'node:path';
import {
  MessageChannel,
  type MessagePort,
  receiveMessageOnPort,
  Worker,
} from 'node:worker_threads';
import { giveUpOn, refuseSilent } from './ask-disk';

interface FileLook {
  /** Of a folder that is no link: the names in it. */
  entries: string[] | null;
  /** Through links. */
  path: string;
  isFile: boolean;
  /** Its first bytes, as many as were asked for. */
  head: Uint8Array;
}

type Answer = { look: FileLook } | { error: Error };

interface Looker {
  port: MessagePort;
  /** By step, 1 once the thread is that far. */
  steps: Int32Array;
}

const Step = { started: 0, answered: 1 } as const;

const patienceMs = 1500;
/** Of the processors: a busy machine takes a while to start a thread. */
const startPatienceMs = 10_000;
/** When the whole studio stood still, only one of them is over. */
const waits = 10;

const threadSource = `
const { accessSync, closeSync, constants, lstatSync, openSync, readdirSync, readSync, realpathSync, statSync } =
  require('node:fs');
const { port, steps } = require('node:worker_threads').workerData;

function lookAt(path, headLength) {
  const isFolder = lstatSync(path).isDirectory();
  const entries = isFolder ? readdirSync(path) : null;
  accessSync(path, constants.R_OK);
  // The opening of a pipe would never end.
  const isFile = statSync(path).isFile();
  const head = new Uint8Array(isFile ? headLength : 0);
  if (head.length === 0) return { entries, path: realpathSync(path), isFile, head };
  const file = openSync(path, 'r');
  try {
    const length = readSync(file, head);
    return { entries, path: realpathSync(path), isFile, head: head.subarray(0, length) };
  } finally {
    closeSync(file);
  }
}

function finish(step) {
  Atomics.store(steps, step, 1);
  Atomics.notify(steps, step);
}

port.on('message', ({ path, headLength }) => {
  try {
    port.postMessage({ look: lookAt(path, headLength) });
  } catch (error) {
    port.postMessage({ error });
  }
  finish(${Step.answered});
});
finish(${Step.started});`;

let looker: Looker | null = null;

function isDoneWithin(milliseconds: number, { steps }: Looker, step: number) {
  for (let wait = 0; wait < waits; wait++) {
    if (Atomics.wait(steps, step, 0, milliseconds / waits) !== 'timed-out') return true;
  }
  return false;
}

function startLooker(): Looker {
  const { port1: port, port2 } = new MessageChannel();
  const steps = new Int32Array(new SharedArrayBuffer(8));
  const workerData = { port: port2, steps };
  new Worker(threadSource, { eval: true, workerData, transferList: [port2] }).unref();
  const started = { port, steps };
  isDoneWithin(startPatienceMs, started, Step.started);
  return started;
}

/**
 * For callers that need the answer at once; all others use `askDisk`. Throws for what is not there or can't be
 * read, and when a disk doesn't answer: the look is another thread's.
 */
export function lookAtFile(path: string, headLength = 0): FileLook {
  const folder = dirname(path);
  for (const place of [path, folder]) refuseSilent(place);
  looker ??= startLooker();
  const { port, steps } = looker;
  Atomics.store(steps, Step.answered, 0);
  port.postMessage({ path, headLength });
  if (!isDoneWithin(patienceMs, looker, Step.answered)) {
    looker = null;
    const answer = new Promise(resolve => port.once('message', resolve));
    void answer.then(() => port.close());
    port.unref();
    giveUpOn(folder, answer);
  }
  const answer: Answer = receiveMessageOnPort(port)!.message;
  if ('error' in answer) throw answer.error;
  return answer.look;
}

export function isReadable(path: string): boolean {
  try {
    lookAtFile(path);
    return true;
  } catch {
    return false;
  }
}
