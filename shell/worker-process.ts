import { type ChildProcess, fork } from 'node:child_process';
import { batched } from './client/batched';
import { type Message, type Reply, replyOf } from './client/conversation';

interface WorkerOptions {
  /** The module that the process runs. */
  module: string;
  /** What `connectWorker` gets. */
  startRecord: unknown;
  /** What it gives back answers those who want an answer. */
  handle(channel: string, args: unknown[]): unknown;
  log(level: 'error', message: string): void;
  args?: string[];
  environment?: NodeJS.ProcessEnv;
}

/** The process that runs the services. It ends by itself when this one does. */
export class WorkerProcess {
  destroyed = false;
  private readonly process: ChildProcess;
  private readonly exitListeners = new Set<(how: string) => void>();
  private readonly post = batched<Message | Reply>(messages => {
    // The worker can end while messages are on their way; its exit is told on its own.
    if (this.process.connected) this.process.send(messages, () => {});
  });

  constructor(private readonly options: WorkerOptions) {
    const { module, args = [], environment = process.env, startRecord } = options;
    this.process = fork(module, args, { env: environment });
    this.process.send(startRecord as object, () => {});
    this.process.on('message', (messages: Message[]) => {
      for (const message of messages) this.receive(message);
    });
    const end = (how: string) => {
      if (this.destroyed) return;
      this.destroyed = true;
      for (const listener of [...this.exitListeners]) listener(how);
    };
    this.process.on('exit', (code, signal) => end(`The worker ended (${signal ?? code})`));
    this.process.on('error', error => end(`The worker failed: ${error.message}`));
  }

  get pid() {
    return this.process.pid;
  }

  send(channel: string, ...args: unknown[]) {
    this.post({ channel, args });
  }

  onExit(listener: (how: string) => void) {
    this.exitListeners.add(listener);
    return () => this.exitListeners.delete(listener);
  }

  /** At once: whoever wants it to finish its work asks it first. */
  destroy() {
    this.process.kill('SIGKILL');
  }

  private async receive({ id, channel, args }: Message) {
    const reply = await replyOf(id, () => this.options.handle(channel, args));
    if (id !== undefined) this.post(reply);
    else if (reply.error !== undefined) {
      this.options.log('error', `Message "${channel}" of the worker failed: ${reply.error}`);
    }
  }
}
