import { storage } from 'services/core/storage';
import { getStartRecord } from 'shell/client/ipc';
import { findKey, keepKey, type SealingKey } from './key-ring';
import { createKey, findKeyIds, isSealed, seal, unseal } from './sealing';
import { listSecrets, mapSecrets } from './secret-fields';

/** Stores records with their secrets sealed. Only the worker has the keys. */
class Vault {
  /** The first one seals. */
  private keys: SealingKey[] = [];
  /** By their names: the records that wait until there is a key which the next run will find. */
  private readonly waiting = new Map<string, () => void>();
  private makingKey: Promise<void> | undefined;

  /** Before any state is read. Who has never had a secret is never asked for a key ring. */
  async open() {
    const ids = new Set(Object.values(getStartRecord().storage).flatMap(findKeyIds));
    const found = await Promise.all([...ids].map(findKey));
    this.keys = found.filter(key => key !== undefined);
  }

  /** What can't be opened stays sealed, and is stored again as it is. */
  read(name: string, fields: readonly string[]) {
    const open = (text: string) => (isSealed(text) ? (unseal(text, this.keys) ?? text) : text);
    return mapSecrets(storage.getRecord(name), fields, open);
  }

  /** Older versions sealed nothing. */
  hasPlainSecrets(name: string, fields: readonly string[]) {
    return !listSecrets(storage.getRecord(name), fields).every(isSealed);
  }

  write(name: string, record: unknown, fields: readonly string[]) {
    const [key] = this.keys;
    this.waiting.delete(name);
    if (key || listSecrets(record, fields).every(isSealed)) {
      const sealed = mapSecrets(record, fields, text => (isSealed(text) ? text : seal(text, key)));
      storage.setItem(name, JSON.stringify(sealed));
      return;
    }
    this.waiting.set(name, () => this.write(name, record, fields));
    this.makingKey ??= this.makeKey();
  }

  remove(name: string) {
    this.waiting.delete(name);
    storage.removeItem(name);
  }

  /** Settled when no record waits for its key. */
  async flush() {
    await this.makingKey;
  }

  private async makeKey() {
    try {
      const key = createKey();
      await keepKey(key);
      this.keys.push(key);
      for (const write of [...this.waiting.values()]) write();
    } catch (error) {
      console.error('Secrets are not stored, since their key could not be kept:', error);
    } finally {
      this.makingKey = undefined;
    }
  }
}

export const vault = new Vault();
