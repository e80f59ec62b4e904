import { join } from 'node:path';
import { getIpc, getStartRecord } from 'shell/client/ipc';
import { fileWrites } from 'util/file-writes';
import { isRecord } from 'util/records';
import { storedTextPath } from 'util/stored-texts';

/** Folder of the stored texts inside the user-data folder. */
export const storageFolder = 'storage';

/**
 * Texts by key that every window reads at once and that outlive the program. Only the worker writes;
 * a window keeps what was stored when it loaded.
 */
class Storage {
  getItem(key: string): string | null {
    return getStartRecord().storage[key] ?? null;
  }

  setItem(key: string, text: string) {
    this.requireWorker(key);
    getStartRecord().storage[key] = text;
    fileWrites.write(this.path(key), text);
    // The main process gives later pages their copy.
    getIpc().send('storage-changed', key, text);
  }

  removeItem(key: string) {
    this.requireWorker(key);
    delete getStartRecord().storage[key];
    fileWrites.remove(this.path(key));
    getIpc().send('storage-changed', key, null);
  }

  /** The text as a record; a damaged one is kept beside its place and counts as absent. */
  getRecord(key: string): Record<string, unknown> | undefined {
    const text = this.getItem(key);
    if (text === null) return undefined;
    try {
      const record = JSON.parse(text);
      if (!isRecord(record)) throw new Error('It holds no record');
      return record;
    } catch (error) {
      if (getStartRecord().windowId === 'worker') {
        console.error(`The stored text "${key}" is damaged; the defaults are used. ${error}`);
        fileWrites.write(`${this.path(key)}.damaged`, text);
        this.removeItem(key);
      }
      return undefined;
    }
  }

  private path(key: string) {
    return storedTextPath(join(getStartRecord().paths.userData, storageFolder), key);
  }

  private requireWorker(key: string) {
    if (getStartRecord().windowId === 'worker') return;
    throw new Error(`Only the worker stores texts (key "${key}")`);
  }
}

export const storage = new Storage();
