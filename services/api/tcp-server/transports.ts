import { once } from 'node:events';
import { lstat, rm } from 'node:fs/promises';
import { createServer as createWebServer } from 'node:http';
import { connect, createServer, type ListenOptions, type Server, type Socket } from 'node:net';
import { join } from 'node:path';
import { getOS, OS } from 'services/utils/operating-system';
import { getStartRecord } from 'shell/client/ipc';
import { getEnvironment } from 'util/build-mode';
import { isFromOwnUser } from 'util/connection-owner';
import { type Connection, noteLoss, overSocket, overWebsocket } from './connection';
import { maxLineBytes } from './request-lines';
import type { TcpServerSettings } from './settings';

type Accept = (connection: Connection, isAuthorized: boolean) => void;

/** Listens, and gives what closes it. */
type Transport = () => Promise<() => void>;

const defaultPort = 28194;
const loopback = '127.0.0.1';
/** The system would cut a longer path of a socket short, and make the socket there. */
const maxPathBytes = 107;

/** Strangers could open so many that the studio couldn't open its own files any more. */
const mostConnections = 100;

async function listenAt(server: Server, place: ListenOptions) {
  server.maxConnections = mostConnections;
  await once(server.listen(place), 'listening');
  server.on('error', error => console.warn('The control API missed a connection:', error.message));
  return () => void server.close();
}

/** A script that has sent its last request still gets its answers. */
const createSocketServer = (accept: (socket: Socket) => void) =>
  createServer({ allowHalfOpen: true, noDelay: true }, socket =>
    accept(socket.on('error', noteLoss)),
  );

function openTcp(accept: Accept) {
  const port = Number(getEnvironment().TARVO_API_PORT || defaultPort);
  const server = createSocketServer(async socket => {
    // Other users of the machine need the token.
    const isAuthorized = await isFromOwnUser(socket);
    if (!server.listening) socket.destroy();
    if (!socket.destroyed) accept(overSocket(socket), isAuthorized);
  });
  return listenAt(server, { host: loopback, port });
}

/** A studio that has crashed leaves its socket behind. Any other file of that name stays. */
async function removeDeadSocket(path: string) {
  if (!(await lstat(path).catch(() => null))?.isSocket()) return;
  const probe = connect(path);
  await once(probe, 'connect').then(
    () => probe.destroy(),
    () => rm(path, { force: true }),
  );
}

async function openPipe(name: string, accept: Accept) {
  if (!/^[^/\\\0]+$/.test(name) || /^\.\.?$/.test(name)) throw new Error(`"${name}" is no name`);
  const server = createSocketServer(socket => accept(overSocket(socket), true));
  if (getOS() === OS.Windows) return listenAt(server, { path: `\\\\.\\pipe\\${name}` });
  const path = join(getStartRecord().paths.userData, name);
  if (Buffer.byteLength(path) > maxPathBytes) throw new Error(`${path} is too long for a socket`);
  await removeDeadSocket(path);
  return listenAt(server, { path });
}

async function openWebsockets(
  { port, allowRemote }: TcpServerSettings['websockets'],
  accept: Accept,
) {
  const { WebSocketServer } = await import('ws');
  const endpoint = new WebSocketServer({
    noServer: true,
    maxPayload: maxLineBytes + 1,
    // Or the thousands of messages of one read would be carried out in one go.
    allowSynchronousEvents: false,
    autoPong: false,
  });
  endpoint.shouldHandle = ({ url = '' }) => /^\/api($|[/?])/.test(url);
  const server = createWebServer((_, response) => response.writeHead(404).end());
  server.on('upgrade', (request, socket, head) =>
    endpoint.handleUpgrade(request, socket, head, opened => accept(overWebsocket(opened), false)),
  );
  const close = await listenAt(server, { host: allowRemote ? '0.0.0.0' : loopback, port });
  return () => {
    close();
    server.closeAllConnections();
  };
}

/** Opens those that the settings ask for, until the signal. One that fails costs a warning. */
export async function openTransports(
  { namedPipe, websockets }: TcpServerSettings,
  accept: Accept,
  signal: AbortSignal,
) {
  const transports: Record<string, Transport | false> = {
    tcp: () => openTcp(accept),
    namedPipe:
      namedPipe.enabled && getOS() !== OS.Mac && (() => openPipe(namedPipe.pipeName, accept)),
    websockets: websockets.enabled && (() => openWebsockets(websockets, accept)),
  };
  for (const [type, open] of Object.entries(transports)) {
    if (!open || signal.aborted) continue;
    try {
      const close = await open();
      if (signal.aborted) close();
      else signal.addEventListener('abort', close);
    } catch (error) {
      console.warn(`The control API does not listen on ${type}:`, (error as Error).message);
    }
  }
}
