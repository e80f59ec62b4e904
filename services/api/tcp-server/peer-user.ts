import { readFileSync } from 'node:fs';
import type { Socket } from 'node:net';

const hex = (value: number, digits: number) =>
  value.toString(16).toUpperCase().padStart(digits, '0');

/** As the system's tables have it: the bytes of the address from the last to the first. */
const placeOf = (address = '', port = 0) =>
  `${address
    .replace(/^::ffff:/, '')
    .split('.')
    .reverse()
    .map(part => hex(Number(part), 2))
    .join('')}:${hex(port, 4)}`;

/** A socket that its program has closed has no inode left, and then the user isn't known either. */
function findUser(table: string, client: string, server: string) {
  const row = readFileSync(`/proc/net/${table}`, 'utf8')
    .split('\n')
    .map(line => line.trim().split(/\s+/))
    .find(([, from, to]) => from?.endsWith(client) && to.endsWith(server));
  return row && row[9] !== '0' ? Number(row[7]) : undefined;
}

/** On Linux: the user whose program is at the other end of a connection within this machine. */
export function findPeerUser(socket: Socket): number | undefined {
  const client = placeOf(socket.remoteAddress, socket.remotePort);
  const server = placeOf(socket.localAddress, socket.localPort);
  return findUser('tcp', client, server) ?? findUser('tcp6', client, server);
}
