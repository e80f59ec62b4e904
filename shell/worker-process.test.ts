/*
 * Drives a real child process built from a fixture, first through `WorkerProcess` and then through
 * a bare `fork`. One build in `beforeAll` serves both tests, each with a process of its own. The
 * first test collects what the worker sends in one array and compares it step by step; the second
 * cuts the channel and waits for the process to die.
 */
import { execFileSync, fork } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { eventually } from 'test/helpers/eventually';
import { makeFolder } from 'test/helpers/folder';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { buildProgram } from './page.fixture/build';
import { WorkerProcess } from './worker-process';

let module: string;

beforeAll(async () => {
  module = await buildProgram(join(import.meta.dirname, 'page.fixture/worker.ts'), makeFolder());
});

test('the worker gets its start record, talks in order but for what has no text, gets answers, and is missed', async () => {
  const received: unknown[][] = [];
  const log = vi.fn();
  const worker = new WorkerProcess({
    module,
    startRecord: { windowId: 'worker' },
    log,
    handle: (channel, args) => {
      received.push([channel, ...args]);
      if (channel === 'double') return Promise.resolve((args[0] as number) * 2);
      if (channel === 'fail') throw new Error('It is not there');
    },
  });
  const ended = vi.fn();
  worker.onExit(ended);
  await eventually(() => expect(received).toEqual([['started', { windowId: 'worker' }]]));

  // Emptied in place, since `handle` keeps pushing into this same array; the start message would
  // otherwise count among the four.
  received.length = 0;
  worker.send('say', 'one');
  worker.send('say', 'two');
  await eventually(() => expect(received).toHaveLength(4));
  expect(received.map(([, text]) => text)).toEqual(['one', 'one again', 'two', 'two again']);

  worker.send('ask');
  await eventually(() => expect(received).toContainEqual(['answers', [42, 'It is not there']]));

  worker.destroy();
  // A process that dies by a signal has a null exit code, so the text names the signal.
  await eventually(() => expect(ended).toHaveBeenCalledWith('The worker ended (SIGKILL)'));
  worker.send('say', 'nobody hears this');
  expect(log).not.toHaveBeenCalled();
});

test('without the main process it ends, also while a disk owes it an answer', async () => {
  const silent = join(makeFolder(), 'pipe');
  // Opening a pipe for reading blocks until somebody opens it for writing, which nobody does here.
  execFileSync('mkfifo', [silent]);
  const worker = fork(module);
  onTestFinished(() => void worker.kill('SIGKILL'));
  // Without `WorkerProcess` the test keeps the protocol by hand: the start record goes first,
  // bare, and later messages go in arrays.
  worker.send({});
  await once(worker, 'message');
  worker.send([{ channel: 'read', args: [silent] }]);
  await once(worker, 'message');
  worker.disconnect();
  await eventually(() => expect(worker.signalCode).toBe('SIGKILL'));
});
