import { stat } from 'node:fs/promises';
import { Service } from 'services/core';
import { askDisk } from 'util/ask-disk';
import { fileWrites } from 'util/file-writes';

interface ReadOptions {
  /** A text that is no JSON counts as a failed read. */
  validateJSON?: boolean;
  /** Further attempts after a failed one. */
  retries?: number;
}

/** The text files that services keep. Reads answer at once, writes wait for their turn. */
export class FileManagerService extends Service {
  read(path: string, { validateJSON = false, retries = 0 }: ReadOptions = {}): string {
    try {
      const text = fileWrites.read(path);
      if (validateJSON) JSON.parse(text);
      return text;
    } catch (error) {
      if (retries === 0) throw error;
      return this.read(path, { validateJSON, retries: retries - 1 });
    }
  }

  async exists(path: string): Promise<boolean> {
    return fileWrites.exists(path);
  }

  /** Rejects for a path that leads nowhere. */
  async isDirectory(path: string): Promise<boolean> {
    return (await askDisk(path, () => stat(path))).isDirectory();
  }

  /** Of several writes to one path the last one stays. */
  write(path: string, text: string) {
    fileWrites.write(path, text);
  }

  copy(source: string, destination: string) {
    fileWrites.copy(source, destination);
  }

  /** Asked right after a write or a copy: rejects when that one file doesn't reach the disk. */
  confirm(path: string): Promise<void> {
    return fileWrites.confirmFile(path);
  }

  /** Resolves once everything written so far is on disk; rejects, once, for what could not be written. */
  flushAll(): Promise<void> {
    return fileWrites.confirm();
  }
}
