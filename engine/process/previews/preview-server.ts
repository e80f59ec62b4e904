import { randomUUID, timingSafeEqual } from 'node:crypto';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type WebSocket, WebSocketServer } from 'ws';
import type { Surface } from '../compositor/compositor';
import type { EngineTime } from '../parts';

const pagesOrigin = 'http://studio.localhost';
/** Width and height (32 bits each), then the time as a 64-bit float. */
const headerBytes = 16;
const mostUnderWay = 2;

interface Frame {
  buffer: Buffer;
  length: number;
}

/** A page that shows one display. */
class PreviewClient {
  display = '';
  /** Device pixels for each pixel of the page. */
  scaleFactor = 1;
  private pictures: ServerResponse | null = null;
  /** The time of the last picture that was new. */
  sentAt: EngineTime = 0;
  private sentVersion = 0;
  private underWay: Frame[] = [];
  private spare: Frame[] = [];

  get canTakeFrame(): boolean {
    return this.pictures !== null && this.display !== '' && this.underWay.length < mostUnderWay;
  }

  /** Pictures go out as one endless answer. */
  open(pictures: ServerResponse) {
    pictures.writeHead(200, {
      'access-control-allow-origin': pagesOrigin,
      'cache-control': 'no-store',
      'content-type': 'application/octet-stream',
    });
    pictures.flushHeaders();
    this.pictures = pictures;
  }

  close() {
    this.pictures?.destroy();
  }

  /** Sends a picture that the page hasn't seen yet. */
  send({ bitmap }: Surface, time: EngineTime) {
    if (bitmap.version === this.sentVersion) return;
    this.sentVersion = bitmap.version;
    this.sentAt = time;
    const length = headerBytes + bitmap.width * bitmap.height * 4;
    const frame = this.spare.pop() ?? { buffer: Buffer.alloc(0), length };
    frame.length = length;
    if (frame.buffer.length < length) frame.buffer = Buffer.allocUnsafeSlow(length);
    frame.buffer.writeUInt32LE(bitmap.width, 0);
    frame.buffer.writeUInt32LE(bitmap.height, 4);
    frame.buffer.writeDoubleLE(time, 8);
    bitmap.read(frame.buffer.subarray(headerBytes, length));
    this.underWay.push(frame);
    this.pictures?.write(frame.buffer.subarray(0, length));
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

/**
 * Sends pictures to the pages of this studio, and to nobody else on this machine. A page that opens a
 * socket is told a path, under which it reads its pictures. They would also fit through the socket, but
 * a browser takes many times as long to read messages of that size as it takes to read an answer.
 */
export class PreviewServer {
  /** By the path of their pictures. */
  private readonly pages = new Map<string, PreviewClient>();
  private readonly sockets: WebSocketServer;

  private constructor(
    private readonly server: Server,
    secret: string,
  ) {
    this.sockets = new WebSocketServer({
      server,
      maxPayload: 4096,
      perMessageDeflate: false,
      verifyClient: ({ origin, req }: { origin: string; req: IncomingMessage }) =>
        origin === pagesOrigin && isSame(req.headers['sec-websocket-protocol'], secret),
      handleProtocols: () => secret,
    });
    this.sockets.on('connection', socket => this.welcome(socket));
    server.on('request', ({ url, headers }, response) => {
      const page = headers.origin === pagesOrigin && this.pages.get(url ?? '');
      if (page) page.open(response);
      else response.writeHead(404).end();
    });
  }

  static async open(secret: string): Promise<PreviewServer> {
    const server = createServer();
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject);
      server.listen(0, '127.0.0.1', resolve);
    });
    return new PreviewServer(server, secret);
  }

  get port(): number {
    return (this.server.address() as AddressInfo).port;
  }

  get clients(): Iterable<PreviewClient> {
    return this.pages.values();
  }

  close() {
    for (const socket of this.sockets.clients) socket.terminate();
    this.server.close();
    this.server.closeAllConnections();
  }

  private welcome(socket: WebSocket) {
    const path = `/${randomUUID()}`;
    const page = new PreviewClient();
    this.pages.set(path, page);
    socket.on('message', data => page.onMessage(String(data)));
    socket.on('close', () => {
      this.pages.delete(path);
      page.close();
    });
    // Closing follows.
    socket.on('error', () => {});
    socket.send(path);
  }
}

function isSame(given: string | undefined, secret: string): boolean {
  const one = Buffer.from(given ?? '');
  const other = Buffer.from(secret);
  return one.length === other.length && secret !== '' && timingSafeEqual(one, other);
}
