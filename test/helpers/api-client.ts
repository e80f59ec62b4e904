import { once } from 'node:events';
import { connect } from 'node:net';
import { createInterface } from 'node:readline';
import type { OnlineServices } from 'test/stand-ins/online-services';
import { WebSocket } from 'ws';
import { eventually } from './eventually';

export interface ApiMessage {
  id: number | null;
  // biome-ignore lint/suspicious/noExplicitAny: whatever the studio has sent
  result?: any;
  error?: { code: number; message: string };
}

export const requestLine = (id: number, resource: string, method: string, ...args: unknown[]) =>
  `${JSON.stringify({ jsonrpc: '2.0', id, method, params: { resource, args } })}\n`;

/** Another program that drives the studio. */
export class ApiClient {
  readonly responses: ApiMessage[] = [];
  readonly events: { resourceId: string; data: unknown; isRejected?: boolean }[] = [];
  /** All that has arrived. */
  text = '';
  isClosed = false;
  private nextId = 1;

  constructor(
    readonly write: (text: string | Buffer) => void,
    readonly close: () => void = () => {},
  ) {}

  /** To a port or to the path of a socket, as soon as the studio listens there. */
  static async connect(place: number | string) {
    // `once` rejects when the socket emits an error, so a refused connection fails this try and
    // the next one opens a new socket.
    const socket = await eventually(async () => {
      const opening = typeof place === 'number' ? connect(place, '127.0.0.1') : connect(place);
      await once(opening, 'connect');
      return opening.setNoDelay();
    });
    const client = new ApiClient(
      text => socket.write(text),
      () => socket.destroy(),
    );
    // A chunk from the socket may end in the middle of a message; readline hands over whole lines,
    // without their line breaks.
    createInterface(socket)
      .on('line', line => client.take(line))
      .on('error', () => {});
    // An `error` event without a listener would throw. The socket's `close` follows an error, so
    // `isClosed` is set in that case too.
    socket.on('error', () => {}).on('close', () => client.noteClosed());
    return Object.assign(client, { socket });
  }

  static async connectWebsocket(address: string) {
    const socket = await eventually(async () => {
      const opening = new WebSocket(address);
      await once(opening, 'open');
      return opening;
    });
    const client = new ApiClient(
      text => socket.send(text),
      () => socket.terminate(),
    );
    socket.on('message', data => client.take(String(data)));
    socket.on('error', () => {}).on('close', () => client.noteClosed());
    return client;
  }

  take(line: string) {
    this.text += line;
    const message: ApiMessage = JSON.parse(line);
    if (message.result?._type === 'EVENT') this.events.push(message.result);
    else this.responses.push(message);
  }

  /** Responses come in the order of their requests. */
  async ask(resource: string, method: string, ...args: unknown[]): Promise<ApiMessage> {
    // With three responses in, this request waits for `responses[3]`. Events land in the other
    // array and do not shift the count.
    const place = this.responses.length;
    this.write(requestLine(this.nextId++, resource, method, ...args));
    return eventually(() => {
      if (!this.responses[place]) throw new Error(`${resource}.${method} got no answer`);
      return this.responses[place];
    });
  }

  /** The result; fails with an error. */
  async call(resource: string, method: string, ...args: unknown[]) {
    const { result, error } = await this.ask(resource, method, ...args);
    if (error) throw new Error(error.message);
    return result;
  }

  private noteClosed() {
    this.isClosed = true;
  }
}

/** Whether a server takes connections there. */
export async function isListening(port: number, host = '127.0.0.1') {
  const socket = connect(port, host);
  // `once` gives an array on success, even if an empty one, so only a failed connection is null.
  const opened = await once(socket, 'connect').catch(() => null);
  socket.destroy();
  return opened !== null;
}

/** The controller app, at the stand-in of its relay. */
export function connectPhone({ remoteRelay }: OnlineServices, name: string) {
  // The callback names `client` before its declaration has run, which holds as long as no line
  // arrives until the next statement is done.
  const phone = remoteRelay.connectPhone(name, line => client.take(line));
  const client: ApiClient = new ApiClient(text => phone.send(String(text)), phone.leave);
  return client;
}
