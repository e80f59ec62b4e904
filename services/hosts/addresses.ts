import { getEnvironment, isTestRun, usesBetaServers, usesLocalServers } from 'util/build-mode';
import { isLoopback, isPlaceholder } from 'util/host-names';
import { isRecord } from 'util/records';
import {
  type AddressName,
  type ClientIdName,
  defaultTable,
  type HostName,
  type HostTable,
  hostNames,
  type IngestName,
  type SupportStorageName,
  type UpdateSettingName,
} from './table';

function parseTable(text: string): Partial<HostTable> {
  try {
    const table: unknown = JSON.parse(text);
    if (isRecord(table)) return table;
  } catch {
    // The parser's words would not say which setting is meant.
  }
  throw new Error('TARVO_HOSTS must be a JSON record, such as {"quillmarch": "example.org"}');
}

/** What the table of a test run lacks is an error, never a real host. */
function getEntry(name: keyof HostTable): string {
  const { TARVO_HOSTS } = getEnvironment();
  if (!TARVO_HOSTS) return defaultTable[name];
  const entry = parseTable(TARVO_HOSTS)[name];
  if (entry === undefined && isTestRun()) throw new Error(`TARVO_HOSTS has no entry "${name}"`);
  return entry ?? defaultTable[name];
}

/** Without a scheme; it can have a port. The main web site is that of the servers that this run uses. */
export function getHost(name: HostName): string {
  if (name !== 'quillmarch') return getEntry(name);
  if (usesLocalServers()) return getEntry('localQuillmarch');
  return getEntry(usesBetaServers() ? 'betaQuillmarch' : 'quillmarch');
}

/** Else what lies behind it can't be reached, and isn't offered. */
export const hasHost = (name: HostName) => !isPlaceholder(getHost(name));

export const getWholeAddress = (name: AddressName) => getEntry(name);

export const getCrashUploadAddress = () =>
  getEntry(getEnvironment().TARVO_PREVIEW ? 'crashReportPreviewUrl' : 'crashReportUrl');

export const getIngestServer = (name: IngestName) => getEntry(name);

export const getClientId = (name: ClientIdName) => getEntry(name);

export const getSupportStorage = (name: SupportStorageName) => getEntry(name);

export const getUpdateSetting = (name: UpdateSettingName) => getEntry(name);

/** Only this machine is spoken to without encryption. */
export const schemeOf = (host: string) => (isLoopback(host) ? 'http://' : 'https://');

/** The address of a path that begins with a slash. */
export function getAddress(name: HostName, path = ''): string {
  const host = getHost(name);
  return schemeOf(host) + host + path;
}

/** Whether it leads to a host of the table: a token goes only to those. */
export function isKnownAddress(address: string): boolean {
  const { TARVO_HOSTS } = getEnvironment();
  const entries = TARVO_HOSTS ? parseTable(TARVO_HOSTS) : {};
  return hostNames.some(name => {
    const host = entries[name] || defaultTable[name];
    return address.startsWith(`${schemeOf(host)}${host}/`);
  });
}
