import { createHash } from 'node:crypto';

/** For a file that comes from an address: it leads out of no folder, and differs when addresses do. */
export function safeFileName(address: string): string {
  const lastPart = address.split(/[?#]/)[0].split('/').at(-1)!;
  const digest = createHash('sha256').update(address).digest('hex').slice(0, 16);
  return `${digest}-${lastPart.replace(/[^\w.-]/g, '_').slice(-80)}`;
}
