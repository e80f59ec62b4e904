import type { Connection } from './connection';
import { RequestLines } from './request-lines';

const maxUnreadBytes = 16 * 1024 * 1024;
/** Milliseconds after which one client's requests give way to everything else in the worker. */
const turn = 4;
/** For a client that is sent away to read its last answer. */
const farewellTime = 2000;

interface ClientListeners {
  line(client: Client, line: string): void;
  gone(client: Client): void;
}

/** One connected program. However it behaves, it takes only so much time and memory. */
export class Client {
  /** The ids of the streams and promises whose events it gets. */
  readonly subscriptions = new Set<string>();
  listenAllSubscriptions = false;

  private readonly lines = new RequestLines();
  /** The next one is the last. */
  private waiting: (string | null)[] = [];
  private isWaitingForTurn = false;
  private hasSentAll = false;
  private isGone = false;

  constructor(
    private readonly connection: Connection,
    public isAuthorized: boolean,
    private readonly listeners: ClientListeners,
  ) {
    connection.follow({
      data: chunk => this.receive(chunk),
      end: () => {
        this.hasSentAll = true;
        if (!this.isWaitingForTurn) this.disconnect();
      },
      close: () => this.forget(),
    });
  }

  send(line: string) {
    if (this.isGone) return;
    if (this.connection.unread() > maxUnreadBytes) this.drop('it does not read');
    else this.connection.write(line);
  }

  /** Nothing that it has sent, or still sends, is carried out after this. */
  disconnect() {
    if (this.isGone) return;
    this.forget();
    this.connection.resume();
    this.connection.end();
    setTimeout(() => this.connection.destroy(), farewellTime).unref();
  }

  private receive(chunk: Buffer) {
    if (this.isGone) return;
    const lines = this.lines.take(chunk).reverse();
    this.waiting = this.waiting.length > 0 ? lines.concat(this.waiting) : lines;
    if (!this.isWaitingForTurn) this.work();
  }

  private work() {
    const end = performance.now() + turn;
    while (this.waiting.length > 0) {
      if (performance.now() > end) return this.giveWay();
      const line = this.waiting.pop();
      if (line) this.listeners.line(this, line);
      else this.drop('its line is too long');
    }
    if (this.hasSentAll) this.disconnect();
  }

  private giveWay() {
    this.isWaitingForTurn = true;
    this.connection.pause();
    setImmediate(() => {
      this.isWaitingForTurn = false;
      this.work();
      if (!this.isWaitingForTurn) this.connection.resume();
    });
  }

  private drop(reason: string) {
    console.warn(`A client of the control API is disconnected: ${reason}`);
    this.forget();
    this.connection.destroy();
  }

  private forget() {
    this.isGone = true;
    this.waiting = [];
    this.listeners.gone(this);
  }
}
