import { accessSync, constants, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { fileWrites } from 'util/file-writes';
import { isRecord } from 'util/records';
import { setAside } from 'util/set-aside';

/**
 * The engine's own files in the user-data folder. They are written at each change, because the studio
 * may end at any moment, and read only when the engine starts or is told to. Without a folder, as
 * before the start, nothing is kept.
 */
class UserFiles {
  private folder: string | null = null;
  private readonly known = new Map<string, string>();

  /** Throws when the folder can't be written to. */
  open(folder: string) {
    mkdirSync(folder, { recursive: true });
    accessSync(folder, constants.W_OK);
    this.folder = folder;
    this.known.clear();
  }

  /**
   * What `parse` makes of the text. Null when there is none, or none that can be read: that is kept
   * beside its place.
   */
  read<T>(name: string, parse: (text: string) => T): T | null {
    if (!this.folder) return null;
    const path = join(this.folder, name);
    if (!fileWrites.exists(path)) return null;
    try {
      const text = fileWrites.read(path);
      this.known.set(name, text);
      return parse(text);
    } catch (error) {
      this.known.delete(name);
      setAside(path, error, console.error);
      return null;
    }
  }

  readRecord(name: string): Record<string, unknown> {
    return this.read(name, parseRecord) ?? {};
  }

  write(name: string, text: string) {
    if (!this.folder || this.known.get(name) === text) return;
    this.known.set(name, text);
    fileWrites.write(join(this.folder, name), text);
  }

  writeRecord(name: string, record: Record<string, unknown>) {
    this.write(name, `${JSON.stringify(record, null, 2)}\n`);
  }
}

function parseRecord(text: string): Record<string, unknown> {
  const record: unknown = JSON.parse(text);
  if (!isRecord(record)) throw new Error('It holds no record');
  return record;
}

export const userFiles = new UserFiles();
