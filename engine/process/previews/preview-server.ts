import { timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type WebSocket, WebSocketServer } from 'ws';
import type { Surface } from '../compositor/compositor';
import type { EngineTime } from '../parts';

const PAGES = 'http://studio.localhost';
/** Width and height (32 bits each), then the time as a 64-bit float. */
const HEADER_BYTES = 16;
const MOST_UNDER_WAY = 2;

interface Frame {
  buffer: Buffer;
  length: number;
}

/** A page that shows one display. */
export class PreviewClient {
  display = '';
  /** Device pixels for each pixel of the page. */
  scaleFactor = 1;
  private sentVersion = 0;
  private underWay: Frame[] = [];
  private spare: Frame[] = [];

  constructor(private readonly socket: WebSocket) {}

  get canTakeFrame(): boolean {
    return this.display !== '' && this.underWay.length < MOST_UNDER_WAY;
  }

  /** Sends a picture that the page hasn't seen yet. */
  send({ bitmap }: Surface, time: EngineTime) {
    if (bitmap.version === this.sentVersion) return;
    this.sentVersion = bitmap.version;
    const length = HEADER_BYTES + bitmap.width * bitmap.height * 4;
    const frame = this.spare.pop() ?? { buffer: Buffer.alloc(0), length };
    frame.length = length;
    if (frame.buffer.length < length) frame.buffer = Buffer.allocUnsafeSlow(length);
    frame.buffer.writeUInt32LE(bitmap.width, 0);
    frame.buffer.writeUInt32LE(bitmap.height, 4);
    frame.buffer.writeDoubleLE(time, 8);
    bitmap.read(frame.buffer.subarray(HEADER_BYTES, length));
    this.underWay.push(frame);
    this.socket.send(frame.buffer.subarray(0, length));
  }

  /** The first message names the display; later ones acknowledge a frame, or name another. */
  onMessage(text: string) {
    const message = parse(text);
    if (typeof message?.display === 'string') {
      this.display = message.display;
      const { scaleFactor } = message;
      this.scaleFactor = typeof scaleFactor === 'number' && scaleFactor > 0 ? scaleFactor : 1;
      this.sentVersion = 0;
      return;
    }
    // The page has the whole frame: its memory can hold the next one.
    const frame = this.underWay.shift();
    if (frame) this.spare.push(frame);
  }
}

function parse(text: string): { display?: unknown; scaleFactor?: unknown } | null {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** Sends pictures to the pages of this studio, and to nobody else on this machine. */
export class PreviewServer {
  readonly clients = new Set<PreviewClient>();

  private constructor(private readonly server: WebSocketServer) {
    server.on('connection', socket => {
      const client = new PreviewClient(socket);
      this.clients.add(client);
      socket.on('message', data => client.onMessage(String(data)));
      socket.on('close', () => this.clients.delete(client));
      // Closing follows.
      socket.on('error', () => {});
    });
  }

  static open(secret: string): Promise<PreviewServer> {
    return new Promise((resolve, reject) => {
      const server = new WebSocketServer({
        host: '127.0.0.1',
        port: 0,
        maxPayload: 4096,
        perMessageDeflate: false,
        verifyClient: ({ origin, req }: { origin: string; req: IncomingMessage }) =>
          origin === PAGES && isSame(req.headers['sec-websocket-protocol'], secret),
        handleProtocols: () => secret,
      });
      server.on('listening', () => resolve(new PreviewServer(server)));
      server.on('error', reject);
    });
  }

  get port(): number {
    return (this.server.address() as AddressInfo).port;
  }

  close() {
    for (const socket of this.server.clients) socket.terminate();
    this.server.close();
  }
}

function isSame(given: string | undefined, secret: string): boolean {
  const one = Buffer.from(given ?? '');
  const other = Buffer.from(secret);
  return one.length === other.length && secret !== '' && timingSafeEqual(one, other);
}
