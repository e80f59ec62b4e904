import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { getStartRecord } from 'shell/client/ipc';

/** Null when OBS Studio is installed neither in the usual way nor by Flatpak. */
export function findConfigDirectory(): string | null {
  const flatpak = join(homedir(), '.var/app/com.obsproject.Studio/config');
  const places = [getStartRecord().paths.appData, flatpak];
  return places.map(place => join(place, 'obs-studio')).find(existsSync) ?? null;
}

/** Nothing for a folder that is missing. */
export const listFolder = (path: string) => (existsSync(path) ? readdirSync(path) : []);

/** Rows by section. */
export type Ini = Record<string, Record<string, string> | undefined>;

export function readIni(path: string): Ini {
  const sections = new Map<string, Record<string, string>>();
  let rows: Record<string, string> = {};
  sections.set('', rows);
  for (const line of readFileSync(path, 'utf8').split('\n')) {
    const [, section, key, value] = /^(?:\[(.*)\]|([^=]+)=(.*))$/.exec(line.trim()) ?? [];
    if (key) rows[key] = value;
    if (!section) continue;
    rows = sections.get(section) ?? {};
    sections.set(section, rows);
  }
  return Object.fromEntries(sections);
}

/** Newer versions keep the user's choices in a file of their own. */
export function readChoice(directory: string, key: 'SceneCollection' | 'ProfileDir') {
  for (const path of ['user.ini', 'global.ini'].map(name => join(directory, name))) {
    try {
      const value = Object.values(readIni(path)).find(rows => rows?.[key])?.[key];
      if (value) return value;
    } catch (error) {
      if (existsSync(path)) console.warn(`OBS Importer: ${path} is skipped:`, error);
    }
  }
  return undefined;
}
