import { Conversation, resultOf } from './conversation';
import type { Ipc, StartRecord } from './ipc';
import { replyMemory } from './reply-memory';

/** A page that has waited so long for an answer stops using the processor. */
const spinMilliseconds = 2;

/** What the main process writes into the page ahead of its first script. */
interface PageStart {
  key: string;
  callAddress: string;
  record: StartRecord;
}

/** Called once, first of all, by the start-up of a page. Messages can be sent at once. */
export function connectPage(): { ipc: Ipc; record: StartRecord } {
  const start: PageStart = JSON.parse(document.getElementById('page-start')!.textContent!);
  return { ipc: new PageIpc(`${start.callAddress}/${start.key}`, start.key), record: start.record };
}

/**
 * All messages of a page take one socket, so they keep their order. A thread of its own holds it:
 * it goes on working while the page is blocked.
 */
class PageIpc implements Ipc {
  private readonly socket = new Worker(new URL('./page-socket.ts', import.meta.url), {
    type: 'module',
  });
  private readonly memory = new SharedArrayBuffer(1 << 20);
  private readonly reply = replyMemory(this.memory);
  private readonly conversation = new Conversation();
  /** Sent before the socket stands. */
  private waiting: string[] | null = [];

  constructor(
    private readonly callAddress: string,
    key: string,
  ) {
    this.socket.onmessage = ({ data }: MessageEvent<string | null>) => {
      if (data !== null) return this.conversation.receive(JSON.parse(data));
      for (const text of this.waiting ?? []) this.socket.postMessage(text);
      this.waiting = null;
    };
    this.socket.postMessage({ address: `ws://${location.host}/${key}`, memory: this.memory });
  }

  send(channel: string, ...args: unknown[]) {
    this.post(JSON.stringify({ channel, args }));
  }

  invoke<T>(channel: string, ...args: unknown[]): Promise<T> {
    const id = this.conversation.nextId();
    this.post(JSON.stringify({ id, channel, args }));
    return this.conversation.waitFor(id);
  }

  sendSync<T>(channel: string, ...args: unknown[]): T {
    const id = this.conversation.nextId();
    const text = JSON.stringify({ id, channel, args, blocking: true });
    const reply = this.waiting ? this.callWithoutSocket(text) : this.call(id, text);
    return resultOf(JSON.parse(reply)) as T;
  }

  on(channel: string, listener: (...args: never[]) => void) {
    return this.conversation.on(channel, listener);
  }

  private post(text: string) {
    if (this.waiting) this.waiting.push(text);
    else this.socket.postMessage(text);
  }

  /** Most answers come within the time that the page spins. After it the page sleeps in a request. */
  private call(id: number, text: string): string {
    this.socket.postMessage(text);
    const end = performance.now() + spinMilliseconds;
    while (this.reply.id() !== id) {
      if (performance.now() > end) return this.request(`${this.callAddress}/${id}`);
    }
    return this.reply.text() ?? this.request(`${this.callAddress}/${id}`);
  }

  /** The socket's thread can't start while the page is blocked: what waits for it goes along. */
  private callWithoutSocket(text: string): string {
    const body = [...this.waiting!, text].join('\n');
    this.waiting = [];
    return this.request(this.callAddress, body);
  }

  private request(address: string, body?: string): string {
    const request = new XMLHttpRequest();
    request.open(body === undefined ? 'GET' : 'POST', address, false);
    request.withCredentials = true;
    request.send(body);
    if (request.status !== 200)
      throw new Error(`The main process refused a call: ${request.status}`);
    return request.responseText;
  }
}
