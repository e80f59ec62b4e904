import { getEnvironment } from 'util/build-mode';

/** Every outside host of the studio, without a scheme. */
const defaultHosts = {
  /** The main web site and its API. */
  quillmarch: 'quillmarch.example',
  betaQuillmarch: 'beta.quillmarch.example',
  localQuillmarch: 'quillmarch.localhost',
  /** Events of the user's channels. */
  io: 'sockets.quillmarch.example',
  overlays: 'overlays.quillmarch.example',
  media: 'media.quillmarch.example',
  cdn: 'cdn.quillmarch.example',
  /** Apps that run inside the studio. */
  platform: 'platform.quillmarch.example',
  analitycs: 'analytics.quillmarch.example',
  /** Pictures and files of the studio itself. */
  productCdn: 'tarvo-cdn.quillmarch.example',
  helpCenter: 'help.quillmarch.example',
  /** Where the app of a partner has streams sent. */
  partnerIngest: 'ingest.partner.example',
};

export type HostName = keyof typeof defaultHosts;
export type Hosts = Record<HostName, string>;

export const hostNames = Object.keys(defaultHosts) as HostName[];

/** A test run replaces the table as a whole: what its own lacks is an error, never a real host. */
export function getHost(name: HostName): string {
  const { TARVO_HOSTS } = getEnvironment();
  const hosts: Partial<Hosts> = TARVO_HOSTS ? JSON.parse(TARVO_HOSTS) : defaultHosts;
  const host = hosts[name];
  if (host === undefined) throw new Error(`TARVO_HOSTS has no entry "${name}"`);
  return host;
}

/** Only this machine is spoken to without encryption. */
export const schemeOf = (host: string) =>
  /^(127\.\d+\.\d+\.\d+|([\w-]+\.)*localhost)(:\d+)?$/.test(host) ? 'http://' : 'https://';

/** The address of a path that begins with a slash. */
export function getAddress(name: HostName, path = ''): string {
  const host = getHost(name);
  return schemeOf(host) + host + path;
}
