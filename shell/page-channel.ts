import { randomUUID } from 'node:crypto';
import { startPatience } from 'util/patience';
import type { WebSocket } from 'ws';
import { type Message, type Reply, replyOf } from './client/conversation';

/** Long enough for every honest call: one that takes longer is never going to be answered. */
const callLimit = 30_000;
/** A page opens its socket first of all. One that is silent for so long has not got its scripts. */
const connectLimit = 10_000;

interface ChannelOptions {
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
  answer(reply: Reply): void;
}

/** The main process's end of the messages of one window, whichever page it shows. */
export class PageChannel {
  onCutOff = () => {};

  /** Known only to the page that the window shows now. */
  private key = '';
  private socket: WebSocket | null = null;
  /** Sent while the page loads. */
  private waiting: string[] = [];
  /** The last one; a page can't make two at once. */
  private call: BlockingCall | null = null;
  /** Runs until the page has its socket. */
  private connecting: ReturnType<typeof startPatience> | null = null;
  private isOverdue = false;
  private readonly endListeners = new Set<() => void>();

  constructor(private readonly options: ChannelOptions) {}

  /** A new page takes the place of the old one. */
  startPage(): string {
    this.endPage();
    this.key = randomUUID();
    const giveUp = () => {
      this.isOverdue = true;
      this.onCutOff();
    };
    // A blocked page can't open its socket. Its time begins again with the answer.
    this.connecting = startPatience(connectLimit, giveUp, () => this.isBlocked);
    return this.key;
  }

  endPage() {
    this.key = '';
    this.stopExpectingSocket();
    this.socket?.terminate();
    this.socket = null;
    this.waiting = [];
    this.call = null;
    for (const listener of [...this.endListeners]) listener();
  }

  onPageEnded(listener: () => void) {
    this.endListeners.add(listener);
    return () => this.endListeners.delete(listener);
  }

  belongsTo(key: string) {
    return key !== '' && key === this.key;
  }

  /** The page runs nothing until its call is answered. */
  get isBlocked() {
    return this.call !== null && !this.call.answered;
  }

  /** The page that the window shows has lost its socket, or has never got one. */
  get isCutOff() {
    if (!this.socket) return this.isOverdue && !this.isBlocked;
    return this.socket.readyState === this.socket.CLOSED;
  }

  connect(socket: WebSocket) {
    this.stopExpectingSocket();
    this.socket = socket;
    socket.on('message', text => this.receive(String(text)));
    socket.on('close', () => {
      if (this.socket !== socket) return;
      this.refuseCall();
      this.onCutOff();
    });
    for (const text of this.waiting) socket.send(text);
    this.waiting = [];
  }

  send(channel: string, ...args: unknown[]) {
    this.post({ channel, args });
  }

  /** For a page that sleeps until the answer is there. Its request may be here before the call. */
  replyTo(id: number): Promise<string> {
    const call = this.callOf(id);
    call.parked = true;
    if (this.isCutOff) this.refuseCall();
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
    const { id, channel, args, blocking }: Message & { blocking?: boolean } = JSON.parse(text);
    const call = blocking && id !== undefined ? this.callOf(id) : null;
    const reply = await replyOf(id, () => this.options.handle(channel, args));
    if (call) call.answer(reply);
    else if (id !== undefined) this.post(reply);
    else if (reply.error !== undefined) {
      this.options.log('error', `Message "${channel}" failed: ${reply.error}`);
    }
  }

  private stopExpectingSocket() {
    this.connecting?.end();
    this.connecting = null;
    this.isOverdue = false;
  }

  /** It may have been lost with the socket, and a page that is blocked can't be loaded again. */
  private refuseCall() {
    if (this.isBlocked) this.call?.answer({ id: this.call.id, error: 'The connection was lost' });
  }

  private callOf(id: number): BlockingCall {
    if (this.call?.id === id) return this.call;

    const limit = this.options.callLimit ?? callLimit;
    let resolve: (text: string) => void;
    const call: BlockingCall = {
      id,
      parked: false,
      answered: false,
      reply: new Promise(done => {
        resolve = done;
      }),
      answer: reply => {
        patience.end();
        call.answered = true;
        this.connecting?.refresh();
        const text = textOf(reply);
        resolve(text);
        if (!call.parked && this.call === call) this.socket?.send(replyBytes(id, text));
      },
    };
    // The window must not stay frozen, whatever became of the one who should answer.
    const patience = startPatience(limit, () =>
      call.answer({ id, error: `The call was not answered within ${limit / 1000} s` }),
    );
    this.call = call;
    return call;
  }

  private post(message: Message | Reply) {
    if (this.socket) this.socket.send(textOf(message));
    else if (this.key) this.waiting.push(textOf(message));
  }
}

/** Not everything has a text. Whoever waits for an answer must get one all the same. */
function textOf(message: Message | Reply): string {
  try {
    return JSON.stringify(message);
  } catch (error) {
    if ('channel' in message) throw error;
    return JSON.stringify({ id: message.id, error: String(error) } satisfies Reply);
  }
}

function replyBytes(id: number, text: string) {
  const bytes = Buffer.allocUnsafe(4 + Buffer.byteLength(text));
  bytes.writeInt32LE(id);
  bytes.write(text, 4);
  return bytes;
}
