import type { Socket } from 'socket.io-client';
import { importSocketIOClient } from './heavy-libraries';
import { pauseAfter, sleep } from './time';

interface Line {
  /** Asked anew for each connection: tokens expire. It gives nothing while the service offers none. */
  getAccess(signal: AbortSignal): Promise<{ address: string; token: string } | undefined>;
  /** Binds what is to be heard, before the socket connects. */
  listen(socket: Socket): void;
  /** Connected after a loss, a failed try or another connection: something may have been missed. */
  onBack?(): void;
  /** Of a later try. */
  onFailure(failure: unknown): void;
}

/** A Socket.IO connection that comes back, whatever has ended it, until `close`. */
export class LastingSocket {
  /** It may still be connecting. */
  socket: Socket | undefined;
  private wanted: AbortController | undefined;
  private awaySince: number | null = null;

  constructor(private readonly line: Line) {}

  /** Replaces the connection. Rejects when the first try gets no access; others follow all the same. */
  open() {
    if (this.wanted?.signal.aborted === false) this.awaySince ??= performance.now();
    else this.awaySince = null;
    this.close();
    this.wanted = new AbortController();
    return this.connect(this.wanted.signal);
  }

  close() {
    this.wanted?.abort();
    this.dropSocket();
  }

  private async connect(signal: AbortSignal) {
    try {
      const [{ io }, access] = await Promise.all([
        importSocketIOClient(),
        this.line.getAccess(signal),
      ]);
      if (signal.aborted) return;
      if (!access) return void this.tryAgain(signal);
      this.socket = io(access.address, {
        query: { token: access.token },
        transports: ['websocket'],
        reconnection: false,
        forceNew: true,
      });
    } catch (failure) {
      if (signal.aborted) return;
      void this.tryAgain(signal);
      throw failure;
    }
    this.line.listen(this.socket);
    this.socket.on('connect', () => {
      const wasAway = this.awaySince !== null;
      this.awaySince = null;
      if (wasAway) this.line.onBack?.();
    });
    for (const end of ['connect_error', 'disconnect'])
      this.socket.on(end, () => this.tryAgain(signal));
  }

  private async tryAgain(signal: AbortSignal) {
    this.dropSocket();
    this.awaySince ??= performance.now();
    // A server that has restarted doesn't get everybody in the same moment.
    const share = (1 + Math.random()) / 2;
    await sleep(share * pauseAfter(performance.now() - this.awaySince));
    if (!signal.aborted) this.connect(signal).catch(this.line.onFailure);
  }

  /** What has arrived already would still be told. */
  private dropSocket() {
    this.socket?.off().disconnect();
    this.socket = undefined;
  }
}
