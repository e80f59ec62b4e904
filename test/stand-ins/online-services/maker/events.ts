import { createServer } from 'node:http';
import { Server } from 'socket.io';
import { listen } from '../server';
import type { Tokens } from '../tokens';

interface AccountEvent {
  type: string;
  for?: string;
  message?: unknown;
}

export type EventSocket = Awaited<ReturnType<typeof startEventSocket>>;

/** The maker's Socket.IO server, which tells studios what happens to the account. */
export async function startEventSocket(tokens: Tokens, noteMistake: (mistake: string) => void) {
  const web = createServer();
  const server = new Server(web, { transports: ['websocket'], serveClient: false });
  const note = (mistake: string) => noteMistake(`Event socket: ${mistake}`);

  server.engine.on('connection_error', ({ message }: Error) => note(message));
  server.use(({ handshake }, next) => {
    const token = String(handshake.query.token);
    if (!tokens.isOfKind(token, 'socket')) note('This is no "socket" token of ours');
    else if (!tokens.isExpired(token)) return next();
    next(new Error('Authentication error'));
  });
  server.on('connection', socket => socket.onAny(name => note(`Nobody listens to "${name}"`)));

  const { host } = await listen(web);
  return {
    host,
    get connections() {
      return server.sockets.sockets.size;
    },
    send(event: AccountEvent) {
      server.emit('event', { message: {}, ...event });
    },
    /** As a failing network does. */
    dropConnections() {
      for (const socket of server.sockets.sockets.values()) socket.conn.close();
    },
    /** The server itself hangs up, after which no client library comes back by itself. */
    hangUp() {
      server.disconnectSockets(true);
    },
    stop: () => server.close(),
  };
}
