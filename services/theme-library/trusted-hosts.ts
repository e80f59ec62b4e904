import { getAddress } from 'services/hosts';

function parse(address: unknown) {
  return typeof address === 'string' && URL.canParse(address) ? new URL(address) : undefined;
}

/** For a message. */
export const hostNameOf = (address: unknown) => parse(address)?.hostname ?? '';

/** By the host's name and the scheme in which it is spoken to; the port doesn't count. */
export function isOnHost(address: unknown, name: 'cdn' | 'marketplaceStaging'): boolean {
  const [given, trusted] = [parse(address), new URL(getAddress(name))];
  return given?.protocol === trusted.protocol && given.hostname === trusted.hostname;
}
