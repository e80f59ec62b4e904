import { join } from 'node:path';
import { getIpc, getStartRecord } from 'shell/client/ipc';
import { StoredTextsWriter } from 'util/stored-texts';

/** Folder of the stored texts inside the user-data folder. */
export const storageFolder = 'storage';

/**
 * Texts by key that every window reads at once and that outlive the program. Only the worker writes;
 * a window keeps what was stored when it loaded.
 */
class Storage {
  private writer: StoredTextsWriter | null = null;

  /** Called once in the worker, before anything is written. */
  openForWriting() {
    const folder = join(getStartRecord().paths.userData, storageFolder);
    this.writer = new StoredTextsWriter(folder, message => console.error(message));
  }

  getItem(key: string): string | null {
    return getStartRecord().storage[key] ?? null;
  }

  setItem(key: string, text: string) {
    this.write(key, text);
  }

  removeItem(key: string) {
    this.write(key, null);
  }

  /** The text, parsed; a damaged one is kept beside its place and counts as absent. */
  getJson(key: string): unknown {
    const text = this.getItem(key);
    if (text === null) return undefined;
    try {
      return JSON.parse(text);
    } catch (error) {
      if (this.writer) {
        console.error(`Stored text "${key}" is damaged; the defaults are used. ${error}`);
        void this.writer.setAside(key);
      }
      return undefined;
    }
  }

  flush(): Promise<void> {
    return this.writer?.flush() ?? Promise.resolve();
  }

  private write(key: string, text: string | null) {
    if (!this.writer) throw new Error(`Only the worker stores texts (key "${key}")`);
    const { storage } = getStartRecord();
    if (text === null) delete storage[key];
    else storage[key] = text;
    this.writer.write(key, text);
    // The main process gives later pages their copy.
    getIpc().send('storage-changed', key, text);
  }
}

export const storage = new Storage();
