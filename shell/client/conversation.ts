type Listener = (...args: never[]) => void;

/** With an `id` an answer is wanted. */
export interface Message {
  id?: number;
  channel: string;
  args: unknown[];
}

export interface Reply {
  /** Of the message that it answers. */
  id?: number;
  value?: unknown;
  error?: string;
}

/** Who listens to what, and who waits for which answer: the same in pages and in the worker. */
export class Conversation {
  private readonly listeners = new Map<string, Set<Listener>>();
  private readonly waiting = new Map<number, (reply: Reply) => void>();
  private lastId = 0;

  nextId() {
    return ++this.lastId;
  }

  waitFor<T>(id: number): Promise<T> {
    return new Promise((resolve, reject) => {
      this.waiting.set(id, reply => {
        try {
          resolve(resultOf(reply) as T);
        } catch (error) {
          reject(error);
        }
      });
    });
  }

  on(channel: string, listener: Listener) {
    const listeners = this.listeners.get(channel) ?? new Set();
    this.listeners.set(channel, listeners.add(listener));
    return () => {
      listeners.delete(listener);
    };
  }

  receive(message: Message | Reply) {
    if (!('channel' in message)) {
      const { id = 0 } = message;
      this.waiting.get(id)?.(message);
      this.waiting.delete(id);
      return;
    }
    for (const listener of [...(this.listeners.get(message.channel) ?? [])]) {
      try {
        listener(...(message.args as never[]));
      } catch (error) {
        // It is reported like any other that nobody caught, and keeps the message from nobody.
        setTimeout(() => {
          throw error;
        });
      }
    }
  }
}

export function resultOf({ value, error }: Reply): unknown {
  if (error !== undefined) throw new Error(error);
  return value;
}

/** The answer of who handled a message, or why there is none. */
export async function replyOf(id: number | undefined, handle: () => unknown): Promise<Reply> {
  try {
    return { id, value: await handle() };
  } catch (error) {
    return { id, error: error instanceof Error ? error.message : String(error) };
  }
}
