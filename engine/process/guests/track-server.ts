import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type WebSocket, WebSocketServer } from 'ws';
import { headerBytes, type PieceHeader, readHeader } from './track-format';

/** A picture of 4096x2304. */
const largestPieceBytes = 15_000_000;

export interface TrackLink {
  /** What the page is told. */
  path: string;
  close(): void;
}

export interface OutgoingLink extends TrackLink {
  /** Bytes that the page hasn't taken yet; endless while it doesn't read at all. */
  readonly waiting: number;
  write(piece: ArrayBuffer): void;
}

/**
 * Serves the connector's page and carries its tracks: out of the page by a socket, into it as an
 * endless answer, which a browser reads much faster. Each has a path that holds the engine's secret.
 */
export class TrackServer {
  private readonly server = createServer();
  private readonly sockets = new WebSocketServer({
    noServer: true,
    maxPayload: largestPieceBytes,
    perMessageDeflate: false,
  });
  /** By their paths, each of which can be opened once. */
  private readonly incoming = new Map<string, (socket: WebSocket) => void>();
  private readonly outgoing = new Map<string, (response: ServerResponse) => void>();
  private lastTrack = 0;

  constructor(private readonly secret: string) {
    this.server.on('request', ({ url = '' }, response) => {
      const open = take(this.outgoing, url);
      if (open) open(response);
      else if (url === '/') response.setHeader('content-type', 'text/html').end('<title></title>');
      else response.writeHead(404).end();
    });
    this.server.on('upgrade', (request, connection, head) => {
      const open = take(this.incoming, request.url ?? '');
      if (open) this.sockets.handleUpgrade(request, connection, head, open);
      else connection.destroy();
    });
  }

  /** Gives the address of the page. */
  async listen(): Promise<string> {
    await new Promise<void>((resolve, reject) => {
      this.server.once('error', reject).listen(0, '127.0.0.1', resolve);
    });
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}/`;
  }

  /** Nothing is handed on after `close`, not even what was on its way. */
  receive(onPiece: (header: PieceHeader, data: Uint8Array) => void): TrackLink {
    const path = this.nextPath();
    let socket: WebSocket | undefined;
    this.incoming.set(path, opened => {
      socket = opened;
      socket.on('error', () => {});
      socket.on('message', (piece: Buffer) =>
        onPiece(readHeader(piece), piece.subarray(headerBytes)),
      );
    });
    return {
      path,
      close: () => {
        this.incoming.delete(path);
        socket?.removeAllListeners('message').terminate();
      },
    };
  }

  send(): OutgoingLink {
    const path = this.nextPath();
    let answer: ServerResponse | undefined;
    this.outgoing.set(path, response => {
      answer = response;
      answer.writeHead(200, {
        'cache-control': 'no-store',
        'content-type': 'application/octet-stream',
      });
      answer.flushHeaders();
    });
    return {
      path,
      get waiting() {
        return answer && !answer.destroyed ? answer.writableLength : Number.POSITIVE_INFINITY;
      },
      write: piece => answer?.write(new Uint8Array(piece)),
      close: () => {
        this.outgoing.delete(path);
        answer?.destroy();
      },
    };
  }

  close() {
    for (const socket of this.sockets.clients) socket.terminate();
    this.server.close();
    this.server.closeAllConnections();
  }

  private nextPath() {
    return `/${this.secret}/${++this.lastTrack}`;
  }
}

function take<Value>(map: Map<string, Value>, key: string) {
  const value = map.get(key);
  map.delete(key);
  return value;
}
