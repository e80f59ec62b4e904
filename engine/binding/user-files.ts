import { accessSync, constants, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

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

  /** Null when there is none, or none that can be read. */
  read(name: string): string | null {
    if (!this.folder) return null;
    try {
      const text = readFileSync(join(this.folder, name), 'utf8');
      this.known.set(name, text);
      return text;
    } catch {
      return null;
    }
  }

  readRecord(name: string): Record<string, unknown> {
    try {
      const record: unknown = JSON.parse(this.read(name) ?? '{}');
      return typeof record === 'object' && record !== null ? { ...record } : {};
    } catch {
      console.error(`${name} in the user-data folder is damaged. Its settings start anew.`);
      return {};
    }
  }

  /** For this user alone, since some of them hold stream keys. */
  write(name: string, text: string) {
    if (!this.folder || this.known.get(name) === text) return;
    const file = join(this.folder, name);
    try {
      writeFileSync(`${file}.new`, text, { mode: 0o600 });
      renameSync(`${file}.new`, file);
      this.known.set(name, text);
    } catch (error) {
      console.error(`Settings of the engine could not be written: ${error}`);
    }
  }

  writeRecord(name: string, record: Record<string, unknown>) {
    this.write(name, `${JSON.stringify(record, null, 2)}\n`);
  }
}

export const userFiles = new UserFiles();
