import { randomUUID } from 'node:crypto';
import type { WebSocket } from 'ws';
import type { PageMessage, Reply } from './client/page-protocol';

/** Long enough for every honest call: one that takes longer is never going to be answered. */
const callLimit = 30_000;

export interface ChannelOptions {
  /** What it gives back answers those who want an answer. */
  handle(channel: string, args: unknown[]): unknown;
  log(level: 'error', message: string): void;
  callLimit?: number;
}

interface BlockingCall {
  id: number;
  /** The page sleeps in a request, which takes the answer in place of the socket. */
  parked: boolean;
  answered: boolean;
  reply: Promise<string>;
  answer(reply: string): void;
}

/** The main process's end of the messages of one window, whichever page it shows. */
export class PageChannel {
  /** Known only to the page that the window shows now. */
  private key = '';
  private socket: WebSocket | null = null;
  /** Sent while the page loads. */
  private waiting: string[] = [];
  /** The last one; a page can't make two at once. */
  private call: BlockingCall | null = null;

  constructor(private readonly options: ChannelOptions) {}

  /** A new page takes the place of the old one. */
  startPage(): string {
    this.endPage();
    this.key = randomUUID();
    return this.key;
  }

  endPage() {
    this.key = '';
    this.socket?.terminate();
    this.socket = null;
    this.waiting = [];
    this.call = null;
  }

  belongsTo(key: string) {
    return key !== '' && key === this.key;
  }

  /** The page runs nothing until its call is answered. */
  get isBlocked() {
    return this.call !== null && !this.call.answered;
  }

  connect(socket: WebSocket) {
    this.socket = socket;
    socket.on('message', text => this.receive(String(text)));
    for (const text of this.waiting) socket.send(text);
    this.waiting = [];
  }

  send(channel: string, ...args: unknown[]) {
    this.post(JSON.stringify({ channel, args }));
  }

  /** For a page that sleeps until the answer is there. Its request may be here before the call. */
  replyTo(id: number): Promise<string> {
    const call = this.callOf(id);
    call.parked = true;
    return call.reply;
  }

  /** Of a page whose socket does not stand yet. The last message is a blocking call. */
  receiveAll(texts: string[]): Promise<string> {
    const { id } = JSON.parse(texts.at(-1)!);
    const reply = this.replyTo(id);
    for (const text of texts) this.receive(text);
    return reply;
  }

  private async receive(text: string) {
    const { id, channel, args, blocking }: PageMessage = JSON.parse(text);
    const call = blocking && id !== undefined ? this.callOf(id) : null;
    let reply = '';
    try {
      const value = this.options.handle(channel, args);
      if (id === undefined && !(value instanceof Promise)) return;
      reply = JSON.stringify({ id, value: await value } satisfies Reply);
    } catch (error) {
      const text = error instanceof Error ? error.message : String(error);
      reply = JSON.stringify({ id, error: text } satisfies Reply);
      if (id === undefined) this.options.log('error', `Message "${channel}" failed: ${text}`);
    }
    if (call) call.answer(reply);
    else if (id !== undefined) this.post(reply);
  }

  private callOf(id: number): BlockingCall {
    if (this.call?.id === id) return this.call;

    const limit = this.options.callLimit ?? callLimit;
    let resolve: (reply: string) => void;
    const call: BlockingCall = {
      id,
      parked: false,
      answered: false,
      reply: new Promise(done => {
        resolve = done;
      }),
      answer: reply => {
        clearTimeout(timer);
        call.answered = true;
        resolve(reply);
        if (!call.parked && this.call === call) this.socket?.send(replyBytes(id, reply));
      },
    };
    // The window must not stay frozen, whatever became of the one who should answer.
    const timer = setTimeout(() => {
      const error = `The call was not answered within ${limit / 1000} s`;
      call.answer(JSON.stringify({ id, error } satisfies Reply));
    }, limit);
    this.call = call;
    return call;
  }

  private post(text: string) {
    if (this.socket) this.socket.send(text);
    else if (this.key) this.waiting.push(text);
  }
}

function replyBytes(id: number, text: string) {
  const bytes = Buffer.allocUnsafe(4 + Buffer.byteLength(text));
  bytes.writeInt32LE(id);
  bytes.write(text, 4);
  return bytes;
}
