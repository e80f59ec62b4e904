import { fileURLToPath } from 'node:url';
import { type AtomName, reply, type XServer } from 'util/desktop/x-server';
import { Mutex } from 'util/mutex';
import type { ClipboardContent } from './types';

/** The program that holds the content may hang. */
const answerMilliseconds = 500;
const none = 0;
const now = 0;

/** The desktop's clipboard. Pages have their own way to it, but only while they have the focus. */
export class Clipboard {
  private readonly turns = new Mutex();
  private onAnswer: ((isDelivered: boolean) => void) | null = null;

  constructor(
    private readonly server: XServer,
    /** Content is delivered as a property of this window. */
    private readonly window: number,
  ) {
    server.onEvent(({ name, property }) => {
      if (name === 'SelectionNotify') this.onAnswer?.(property !== none);
    });
  }

  read(): Promise<ClipboardContent> {
    return this.turns.do(async () => {
      const deadline = performance.now() + answerMilliseconds;
      const addresses = (await this.readAs('text/uri-list', deadline)).split(/\r?\n/);
      const text = await this.readAs('UTF8_STRING', deadline);
      const files = addresses.filter(address => address.startsWith('file:///'));
      return { text, files: files.map(address => fileURLToPath(address)) };
    });
  }

  clear() {
    this.server.client.SetSelectionOwner(none, this.server.atom('CLIPBOARD'), now);
  }

  private async readAs(format: AtomName, deadline: number): Promise<string> {
    const { server, window } = this;
    const clipboard = server.atom('CLIPBOARD');
    const isDelivered = await new Promise<boolean>(resolve => {
      this.onAnswer = resolve;
      setTimeout(resolve, Math.max(0, deadline - performance.now()), false).unref();
      server.client.ConvertSelection(window, clipboard, server.atom(format), clipboard, now);
    });
    if (!isDelivered) return '';
    const { type, data } = await reply<{ type: number; data: Buffer }>(done =>
      server.client.GetProperty(0, window, clipboard, 0, 0, 1 << 20, done),
    );
    // Content of the size of a book is only announced, to be fetched in pieces. We do without it.
    return type === server.atom('INCR') ? '' : data.toString();
  }
}
