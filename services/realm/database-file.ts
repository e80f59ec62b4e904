import { readFileSync, renameSync } from 'node:fs';
import type { Row } from './database';

export const databaseFile = 'persistent.realm';
export const schemaVersion = 2;

export interface DatabaseFile {
  version: number;
  tables: Record<string, Row[]>;
}

/** A damaged file is kept beside its place; the database then starts with the defaults. */
export function readDatabaseFile(path: string, report: (message: string) => void): DatabaseFile {
  const empty = { version: schemaVersion, tables: {} };
  let text: string;
  try {
    text = readFileSync(path, 'utf8');
  } catch {
    return empty;
  }
  try {
    const { version, tables } = JSON.parse(text);
    if (typeof version !== 'number' || typeof tables !== 'object') throw new Error('no tables');
    return { version, tables };
  } catch (error) {
    renameSync(path, `${path}.damaged`);
    report(`${path} is damaged and was set aside; the defaults are used. ${error}`);
    return empty;
  }
}
