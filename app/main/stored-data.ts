import { join } from 'node:path';
import { storageFolder } from 'services/core/storage';
import { getWindowBackground } from 'services/customization/themes';
import { Database, type RowChange } from 'services/realm/database';
import { databaseFile, readDatabaseFile } from 'services/realm/database-file';
import type { StartRecord } from 'shell/client/ipc';
import { readStoredTexts } from 'util/stored-texts';

/** What the worker has on disk, as every page gets it at its start. */
export class StoredData {
  private readonly texts: Record<string, string>;
  private readonly database = new Database();

  constructor(userDataFolder: string, report: (message: string) => void) {
    this.texts = readStoredTexts(join(userDataFolder, storageFolder), report);
    this.database.load(readDatabaseFile(join(userDataFolder, databaseFile), report).tables);
  }

  copy(): Pick<StartRecord, 'storage' | 'database'> {
    return { storage: this.texts, database: this.database.dump() };
  }

  get windowBackground() {
    return getWindowBackground(this.database.dump().CustomizationState?.[0]?.theme);
  }

  storageChanged(key: string, text: string | null) {
    if (text === null) delete this.texts[key];
    else this.texts[key] = text;
  }

  databaseChanged(changes: RowChange[]) {
    this.database.apply(changes);
  }
}
