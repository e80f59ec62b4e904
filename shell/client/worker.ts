import { endAtOnce } from 'util/end-process';
import { batched } from './batched';
import { Conversation, type Message, type Reply } from './conversation';
import type { Ipc, StartRecord } from './ipc';

/** Called once, first of all, by the start-up of the worker. */
export function connectWorker(): Promise<{ ipc: Ipc; record: StartRecord }> {
  // Without the main process there is nobody left to work for.
  process.once('disconnect', endAtOnce);
  // A terminal and the end of a session reach every process. The main process then ends this one in order.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => {});
  return new Promise(resolve => {
    process.once('message', (record: StartRecord) => resolve({ ipc: new WorkerIpc(), record }));
  });
}

class WorkerIpc implements Ipc {
  private readonly conversation = new Conversation();
  private readonly post = batched<Message>(messages => {
    try {
      process.send!(messages);
    } catch {
      // One has no text, and must not take the others with it.
      for (const message of messages) this.postAlone(message);
    }
  });

  constructor() {
    process.on('message', (messages: (Message | Reply)[]) => {
      for (const message of messages) this.conversation.receive(message);
    });
  }

  send(channel: string, ...args: unknown[]) {
    this.post({ channel, args });
  }

  sendSync(channel: string): never {
    throw new Error(`The worker can't wait for the answer to "${channel}": use invoke`);
  }

  invoke<T>(channel: string, ...args: unknown[]): Promise<T> {
    const id = this.conversation.nextId();
    this.post({ id, channel, args });
    return this.conversation.waitFor(id);
  }

  on(channel: string, listener: (...args: never[]) => void) {
    return this.conversation.on(channel, listener);
  }

  private postAlone(message: Message) {
    try {
      process.send!([message]);
    } catch (error) {
      console.error(`The message "${message.channel}" can't be sent:`, error);
    }
  }
}
