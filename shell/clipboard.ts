import { fileURLToPath } from 'node:url';
import { type AtomName, reply, type XServer } from 'util/desktop/x-server';
import { Mutex } from 'util/mutex';
import { timeUntil } from 'util/time';
import x11, { type XEvent } from 'x11';
import type { ClipboardContent } from './types';

/** The program that holds the content may hang: before it answers, or between two pieces. */
const answerMilliseconds = 500;
const allPiecesMilliseconds = 5000;
/** More is taken for no content: it would hold up the messages between all windows. */
const mostBytes = 32 << 20;
const none = 0;
const now = 0;
const newValue = 0;
const replace = 0;
const textFormats: AtomName[] = ['UTF8_STRING', 'text/plain;charset=utf-8'];

/** The desktop's clipboard. Pages have their own way to it, but only while they have the focus. */
export class Clipboard {
  private readonly turns = new Mutex();
  private onEvent: (event: XEvent) => void = () => {};
  private ownText = '';

  constructor(
    private readonly server: XServer,
    /** Content is delivered as a property of this window, which is named after its format. */
    private readonly window: number,
  ) {
    server.watch(window, x11.eventMask.PropertyChange);
    server.onEvent(event =>
      event.name === 'SelectionRequest' ? this.handOut(event) : this.onEvent(event),
    );
  }

  read(): Promise<ClipboardContent> {
    return this.turns.do(async () => {
      const addresses = (await this.readAs('text/uri-list')).match(/^file:\/\/\/.*/gm) ?? [];
      const text = await this.readAs('UTF8_STRING');
      return { text, files: addresses.map(address => fileURLToPath(address)) };
    });
  }

  /** For short texts: it is handed out in one piece. */
  write(text: string) {
    this.ownText = text;
    this.server.client.SetSelectionOwner(this.window, this.server.atom('CLIPBOARD'), now);
  }

  clear() {
    this.server.client.SetSelectionOwner(none, this.server.atom('CLIPBOARD'), now);
  }

  /** To a program that pastes, until another one has copied something. */
  private handOut(request: XEvent) {
    const { server } = this;
    const { time, requestor, selection, target } = request;
    const formats = textFormats.map(name => server.atom(name));
    const list = server.atom('TARGETS');
    let property = request.property || target;
    if (target === list) {
      const offered = [list, ...formats];
      server.client.ChangeProperty(replace, requestor, property, server.atom('ATOM'), 32, offered);
    } else if (formats.includes(target)) {
      const bytes = [...Buffer.from(this.ownText)];
      server.client.ChangeProperty(replace, requestor, property, target, 8, bytes);
    } else property = none;
    const answer = { name: 'SelectionNotify', time, requestor, selection, target, property };
    server.client.SendEvent(requestor, false, 0, answer);
  }

  private async readAs(name: AtomName): Promise<string> {
    const { server, window } = this;
    const format = server.atom(name);
    server.client.ConvertSelection(window, server.atom('CLIPBOARD'), format, format, now);
    const answer = await this.waitFor(
      ({ name, target }) => name === 'SelectionNotify' && target === format,
      performance.now() + answerMilliseconds,
    );
    if (!answer || answer.property === none) return '';
    return (await this.fetch(format))?.toString() ?? '';
  }

  /**
   * Large content is only announced. Its holder then sends a piece each time that the property is
   * taken, and an empty one at the end. Null unless all has come.
   */
  private async fetch(property: number): Promise<Buffer | null> {
    const deadline = performance.now() + allPiecesMilliseconds;
    const isPiece = ({ name, wid, atom, state }: XEvent) =>
      name === 'PropertyNotify' && wid === this.window && atom === property && state === newValue;
    const pieces: Buffer[] = [];
    let bytes = 0;
    for (let isFirst = true; ; isFirst = false) {
      // Before the taking: the next piece can come together with its answer.
      const next = this.waitFor(isPiece, deadline);
      const { type, data } = await this.take(property);
      if (type !== this.server.atom('INCR')) {
        bytes += data.length;
        // What is too much is still taken to its end: until then its holder may serve nobody else.
        if (bytes <= mostBytes) pieces.push(data);
        if (isFirst || data.length === 0) return bytes <= mostBytes ? Buffer.concat(pieces) : null;
      }
      if (!(await next)) return null;
    }
  }

  /** Reads a property and deletes it. */
  private take(property: number) {
    const words = mostBytes / 4 + 1;
    return reply<{ type: number; data: Buffer }>(done =>
      this.server.client.GetProperty(1, this.window, property, 0, 0, words, done),
    );
  }

  private waitFor(isAwaited: (event: XEvent) => boolean, deadline: number) {
    return new Promise<XEvent | null>(resolve => {
      this.onEvent = event => isAwaited(event) && resolve(event);
      setTimeout(resolve, timeUntil(deadline), null).unref();
    });
  }
}
