import type { Socket } from 'node:net';
import type { WebSocket } from 'ws';

/** The way to one client, whichever transport it came by. */
export interface Connection {
  /** `end`: it sends no more, but may still read. `close`: it is gone, whichever way. */
  follow(listeners: { data(chunk: Buffer): void; end(): void; close(): void }): void;
  write(line: string): void;
  /** Of what was written, the bytes that the client hasn't taken. */
  unread(): number;
  pause(): void;
  resume(): void;
  /** After what was written. */
  end(): void;
  destroy(): void;
}

/** Of a socket, whose `close` follows. */
export const noteLoss = (error: Error) =>
  console.debug('TCP Server: Socket was disconnected', error.message);

export const overSocket = (socket: Socket): Connection => ({
  follow: ({ data, end, close }) => socket.on('data', data).on('end', end).on('close', close),
  write: line => socket.writable && socket.write(line),
  unread: () => socket.writableLength,
  pause: () => socket.pause(),
  resume: () => socket.resume(),
  end: () => socket.end(),
  destroy: () => socket.destroy(),
});

/** Pongs would pile up without end for a client that pings and never reads. */
const maxUnreadForPong = 64 * 1024;

export const overWebsocket = (socket: WebSocket): Connection => ({
  follow({ data, close }) {
    socket.on('message', data).on('close', close).on('error', noteLoss);
    socket.on('ping', payload => socket.bufferedAmount < maxUnreadForPong && socket.pong(payload));
  },
  write: line => socket.send(line),
  unread: () => socket.bufferedAmount,
  pause: () => socket.pause(),
  resume: () => socket.resume(),
  end: () => socket.close(),
  destroy: () => socket.terminate(),
});
