/*
 * Connects studios, which are real Socket.IO clients, with phones that exist only as objects in
 * this process. A studio first asks the config route for an address and a token, and then connects
 * with that token. Lines from a studio reach every phone's `hear`; a phone's requests go to every
 * studio, whose acknowledgements come back to the same `hear`.
 */
import { createServer } from 'node:http';
import { Server } from 'socket.io';
import type { Account } from '../account';
import { listen, type Routes } from '../server';
import type { Tokens } from '../tokens';

interface Device {
  socketId: string;
  deviceName: string;
  clientType: string;
}

type Acknowledge = (answer: unknown) => void;

/** The maker's Socket.IO server between a studio and the controller app on phones. */
export async function startRemoteRelay(
  account: Account,
  tokens: Tokens,
  noteMistake: (mistake: string) => void,
) {
  const web = createServer();
  const server = new Server(web, { transports: ['websocket'], serveClient: false });
  const note = (mistake: string) => noteMistake(`Remote relay: ${mistake}`);
  /** The name that a studio gave when it asked for the token. */
  const studioNames = new Map<string, string>();
  const phones = new Map<string, { device: Device; hear: (line: string) => void }>();
  let phoneCount = 0;
  // A fresh array at each call, so closing connections while going through it doesn't disturb the
  // loop.
  const studios = () => [...server.sockets.sockets.values()];

  // Runs before the connection event, so a studio with a wrong token never gets there.
  server.use(({ handshake }, next) => {
    if (tokens.isOfKind(String(handshake.query.token), 'remote')) return next();
    note('This is no "remote" token of ours');
    next(new Error('Authentication error'));
  });
  server.on('connection', socket => {
    // Names stay in the map, so a studio that connects again with its token is still known.
    const deviceName = studioNames.get(String(socket.handshake.query.token));
    const studio = { socketId: socket.id, deviceName, clientType: 'desktop' };
    const handlers: Record<string, (payload: never) => unknown> = {
      getDevices: () => [studio, ...[...phones.values()].map(({ device }) => device)],
      message: (line: string) => {
        if (!String(line).endsWith('\n')) note('An event is a text that ends with a line feed');
        for (const { hear } of phones.values()) hear(line);
        return {};
      },
      // The studio learns the result from the acknowledgement alone. `deviceDisconnected` is sent
      // only when a phone leaves by itself.
      disconnectDevice: ({ socketId }: Device) =>
        phones.delete(socketId) ? {} : { error: 'There is no such device' },
    };
    // The acknowledgement is the last argument. An event sent without a payload would have it in
    // the payload's place, and is noted as a mistake.
    socket.onAny((name: string, payload: unknown, acknowledge?: Acknowledge) => {
      if (handlers[name] && acknowledge) acknowledge(handlers[name](payload as never));
      else note(`Nobody listens to "${name}", or it takes no acknowledgement`);
    });
  });

  // The server must listen before the routes are made, as its port is part of the address they
  // give out.
  const { host } = await listen(web);
  const routes: Routes = {
    'GET /api/v5/tarvo/modules/mobile-remote-io/config': request => {
      account.authorize(request);
      const token = tokens.issue('remote');
      studioNames.set(token, request.parameter('device_name'));
      return { success: true, data: { url: `http://${host}`, token } };
    },
  };

  return {
    routes,
    get connections() {
      return studios().length;
    },
    /** `hear` gets the answers to its requests, and every event. */
    connectPhone(deviceName: string, hear: (line: string) => void = () => {}) {
      const device = { socketId: `phone-${++phoneCount}`, deviceName, clientType: 'mobile' };
      phones.set(device.socketId, { device, hear });
      server.emit('deviceConnected', device);
      return {
        send(text: string) {
          // Passing `hear` as the acknowledgement brings it the answer of each studio.
          for (const studio of studios()) studio.emit('message', text, hear);
        },
        leave() {
          phones.delete(device.socketId);
          server.emit('deviceDisconnected', device);
        },
      };
    },
    dropConnections() {
      // Closes the transport beneath Socket.IO. To the client this is a lost connection, after
      // which it tries again by itself, unlike after a disconnect by the server.
      for (const studio of studios()) studio.conn.close();
    },
    stop: () => server.close(),
  };
}
