import { networkInterfaces } from 'node:os';

/** Of every network interface, those of IPv4 first. */
export function getIPAddresses() {
  return Object.entries(networkInterfaces())
    .flatMap(([name, addresses = []]) =>
      addresses.map(({ address, family, internal }) => ({
        interface: name,
        address,
        family,
        internal,
      })),
    )
    .sort((a, b) => a.family.localeCompare(b.family));
}
