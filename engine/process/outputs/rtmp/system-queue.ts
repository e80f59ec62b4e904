import { readFile } from 'node:fs/promises';
import type { Socket } from 'node:net';

/** Bytes that the system holds for a socket because the other end hasn't confirmed them; 0 where it doesn't tell. */
export async function bytesInSystem({ localPort, remotePort, remoteFamily }: Socket) {
  if (!localPort || !remotePort) return 0;
  const file = remoteFamily === 'IPv6' ? '/proc/net/tcp6' : '/proc/net/tcp';
  const table = await readFile(file, 'latin1').catch(() => '');
  const address = (port: number) => `\\w+:${port.toString(16).toUpperCase().padStart(4, '0')}`;
  const established = '01';
  const row = new RegExp(` ${address(localPort)} ${address(remotePort)} ${established} (\\w+):`);
  return Number.parseInt(row.exec(table)?.[1] ?? '0', 16);
}
