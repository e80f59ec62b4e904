import { join } from 'node:path';
import { ExecuteInCurrentWindow, getServiceInstance, Service } from 'services/core';
import type { StateReceiver, StateSender } from 'services/core/replication';
import { getIpc, getStartRecord } from 'shell/client/ipc';
import { fileWrites } from 'util/file-writes';
import { Database, type Row, type RowChange } from './database';
import { databaseFile, readDatabaseFile, schemaVersion } from './database-file';
import { attachDatabase, type RealmObject, registeredClasses } from './realm-object';

export { RealmObject } from './realm-object';
export type { ObjectSchema } from './schema';

/** Name of the database among the changes that travel to the windows. */
const changeType = '@database';

/** The local object database: settings that outlive the program, and records of one run. */
export class RealmService extends Service {
  private database = new Database();

  /** Opens this window's copy. The worker's is the master. */
  @ExecuteInCurrentWindow()
  async connect() {
    const { windowId, database, paths } = getStartRecord();
    if (windowId !== 'worker') {
      this.database.load(database as Record<string, Row[]>);
      attachDatabase(this.database, (schema, row) =>
        getServiceInstance<RealmService>('RealmService').actions.createForWindow(schema, row._id),
      );
      return;
    }
    const stored = readDatabaseFile(join(paths.userData, databaseFile), console.error);
    if (stored.version < schemaVersion) this.executeMigrations(stored.tables);
    this.database.load(stored.tables);
    attachDatabase(this.database, null);
  }

  @ExecuteInCurrentWindow()
  getDb(_object: RealmObject): Database {
    return this.database;
  }

  /** Sends every change of the master to the windows, in one row with those of the store. */
  sendChanges(sender: StateSender) {
    const send = sender.addForeign(changeType, () => this.database.dump());
    this.database.onCommit = changes => {
      send(changes);
      const persistent = changes.filter(({ schema }) => registeredClasses.get(schema)?.persist);
      if (persistent.length === 0) return;
      getIpc().send('database-changed', persistent);
      this.writeFile(databaseFile, true);
    };
  }

  @ExecuteInCurrentWindow()
  receiveChanges(receiver: StateReceiver) {
    receiver.addForeign(changeType, {
      replace: tables => this.database.replaceAll(tables as Record<string, Row[]>),
      apply: ([changes]) => this.database.apply(changes as RowChange[]),
    });
  }

  /** A window has read a state that had no record. The first record made for it counts. */
  createForWindow(schema: string, id: string) {
    const owner = registeredClasses.get(schema)?.owner;
    if (!owner) throw new Error(`Unknown schema: ${schema}`);
    // Reading the state creates it where nobody has yet.
    const kept = (owner as unknown as { inject(): RealmObject }).inject().realmModel;
    this.database.onCommit?.([
      { schema, id, row: null },
      { schema, id: kept._id, row: kept },
    ]);
  }

  executeMigrations(tables: Record<string, Row[]>) {
    for (const { owner } of registeredClasses.values()) owner.onMigration(tables);
  }

  /** For the support archive. */
  dumpEphemeralToDisk(): Promise<void> {
    this.writeFile('ephemeral-copy.realm', false);
    return fileWrites.flush();
  }

  private writeFile(name: string, persist: boolean) {
    const schemas = [...registeredClasses].filter(
      ([, registered]) => registered.persist === persist,
    );
    const tables = this.database.dump(schemas.map(([schema]) => schema));
    const path = join(getStartRecord().paths.userData, name);
    fileWrites.write(path, JSON.stringify({ version: schemaVersion, tables }));
  }
}
