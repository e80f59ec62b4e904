import { readdir, readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, join } from 'node:path';

/** What a program that is installed says of itself. */
export interface DesktopEntry {
  /** Classes that its windows may have, in lower case. */
  names: string[];
  categories: string[];
}

/** Programs are installed while the studio runs, but seldom. */
const keptMs = 30_000;
let known: { entries: Promise<DesktopEntry[]>; time: number } | null = null;

export function desktopEntries(): Promise<DesktopEntry[]> {
  const time = performance.now();
  if (!known || time - known.time > keptMs) known = { entries: readEntries(), time };
  return known.entries;
}

async function readEntries(): Promise<DesktopEntry[]> {
  const own = process.env.XDG_DATA_HOME || join(homedir(), '.local/share');
  const shared = (process.env.XDG_DATA_DIRS || '/usr/local/share:/usr/share').split(':');
  const entries: DesktopEntry[] = [];
  for (const folder of [own, ...shared].map(folder => join(folder, 'applications'))) {
    const files = await readdir(folder, { recursive: true }).catch(() => []);
    for (const file of files.filter(file => file.endsWith('.desktop'))) {
      entries.push(parseEntry(file, await readFile(join(folder, file), 'utf8').catch(() => '')));
    }
  }
  return entries;
}

export function parseEntry(file: string, text: string): DesktopEntry {
  const group = text.split(/^\[/m).find(group => group.startsWith('Desktop Entry]')) ?? '';
  const value = (key: string) => new RegExp(`^${key} *= *(.*)$`, 'm').exec(group)?.[1].trim() ?? '';
  const id = basename(file, '.desktop');
  // With arguments it may be a launcher or an emulator, which many entries share.
  const [, quoted, plain] = /^(?:"([^"]+)"|(\S+))(?: +%\w)*$/.exec(value('Exec')) ?? [];
  const program = basename(quoted ?? plain ?? '');
  const names = [value('StartupWMClass'), id, id.split('.').at(-1) ?? '', program];
  return {
    names: names.filter(Boolean).map(name => name.toLowerCase()),
    categories: value('Categories').split(';'),
  };
}
