import { existsSync, readFileSync } from 'node:fs';
import { setAside } from 'util/set-aside';
import type { Row } from './database';

export const databaseFile = 'persistent.realm';
export const schemaVersion = 2;

interface DatabaseFile {
  version: number;
  tables: Record<string, Row[]>;
}

/** A damaged file is kept beside its place; the database then starts with the defaults. */
export function readDatabaseFile(path: string, report: (message: string) => void): DatabaseFile {
  const empty = { version: schemaVersion, tables: {} };
  if (!existsSync(path)) return empty;
  try {
    const { version, tables } = JSON.parse(readFileSync(path, 'utf8'));
    const isComplete = typeof version === 'number' && Object.values(tables).every(Array.isArray);
    if (!isComplete) throw new Error('It holds no tables');
    return { version, tables };
  } catch (error) {
    setAside(path, error, report);
    return empty;
  }
}
