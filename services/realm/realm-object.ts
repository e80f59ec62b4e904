import type { Database, Row, RowListener } from './database';
import {
  addDefaults,
  canHold,
  createRow,
  getMember,
  nestedSchema,
  type ObjectSchema,
} from './schema';

type RealmObjectClass = typeof RealmObject & { schema: ObjectSchema };

/** Every registered schema with its owner class; filled while the classes are defined. */
export const registeredClasses = new Map<string, { owner: RealmObjectClass; persist: boolean }>();

let database: Database | null = null;
/** In a window a record that doesn't exist yet is made by the worker, under the same id. */
let createInWorker: ((schema: string, row: Row) => void) | null = null;

export function attachDatabase(attached: Database, forwardCreation: typeof createInWorker) {
  database = attached;
  createInWorker = forwardCreation;
}

const findSchema = (name: string) => registeredClasses.get(name)?.owner.schema;

const completeRows = new WeakSet<Row>();

/** A stored record gets what its schema has gained since, when it is first read. */
function complete(row: Row, schema: ObjectSchema): Row {
  if (!completeRows.has(row)) completeRows.add(addDefaults(row, schema, findSchema));
  return row;
}

/**
 * Base of the classes that own a schema of the local database. An object stands for one record:
 * the first of its schema, which holds a service's state, or the one with a given id.
 */
export abstract class RealmObject {
  static schema: ObjectSchema;

  private rowId?: string;
  private parent?: { object: RealmObject; member: string };
  private row?: Row;

  constructor() {
    const { schema } = this;
    for (const name of Object.keys(schema.properties)) {
      Object.defineProperty(this, name, {
        get: () => this.read(name),
        set: (value: unknown) => this.assign(name, value),
        enumerable: true,
        configurable: true,
      });
    }
  }

  /** Called once, right after the class is defined. */
  static register({ persist = false } = {}) {
    const { name } = this.schema;
    if (registeredClasses.has(name)) throw new Error(`\`${name}\` was registered twice!`);
    this.schema.properties._id = 'uuid';
    registeredClasses.set(name, { owner: this as RealmObjectClass, persist });
  }

  /** An object for the state of the class, made with its defaults when first read. */
  static inject<T extends RealmObject>(this: new () => T): T {
    const { name } = (this as unknown as RealmObjectClass).schema;
    if (!registeredClasses.has(name)) {
      throw new Error(
        `Tried to inject \`${name}\` before it was registered! Did you call \`${name}.register()\` immediately after defining the class?`,
      );
    }
    return new this();
  }

  static fromId<T extends RealmObject>(this: new () => T, id: string): T {
    const object = new this();
    (object as RealmObject).rowId = id;
    return object;
  }

  /** An object around a record that was read from another one's list. */
  static fromRealmModel<T extends RealmObject>(this: new () => T, row: Row): T {
    const object = new this();
    (object as RealmObject).row = row;
    return object;
  }

  /** For changes of the schema between versions of the studio. */
  static onMigration(_tables: Record<string, Row[]>) {}

  get schema(): ObjectSchema {
    return (this.constructor as RealmObjectClass).schema;
  }

  get db(): Database {
    if (!database) throw new Error('Realm is not connected!');
    return database;
  }

  get idString(): string {
    return this.realmModel._id;
  }

  get realmModel(): Row {
    if (this.row) return this.row;
    if (this.parent) return this.parent.object.realmModel[this.parent.member] as Row;
    const row = this.db.find(this.schema.name, this.rowId);
    if (row) return complete(row, this.schema);
    if (this.rowId !== undefined) throw new Error(`Object with id does not exist: ${this.rowId}`);
    return this.create();
  }

  /** Called once after a record was made for the object, in the worker. */
  protected onCreated() {}

  /** For `onCreated`: what an earlier version of the studio kept elsewhere. */
  protected takeOver(earlier: object | null | undefined) {
    if (!earlier) return;
    if (this.db.isWriting) this.deepPatch(earlier);
    else this.db.write(() => this.deepPatch(earlier));
  }

  /** Calls back after each committed change of the record. */
  onChange(listener: RowListener): () => void {
    return this.parent
      ? this.parent.object.onChange(listener)
      : this.db.listen(this.schema.name, this.rowId, listener);
  }

  /** Copies own members to a target now and after every change. */
  bindProps(target: object, bindings: Record<string, string>): () => void {
    const copy = () => {
      for (const [targetMember, ownMember] of Object.entries(bindings)) {
        const value = this.read(ownMember);
        const plain = value instanceof RealmObject ? value.toObject() : value;
        Reflect.set(target, targetMember, structuredClone(plain));
      }
    };
    copy();
    return this.onChange(copy);
  }

  /** Within a write transaction of the caller. */
  deepPatch(patch: object) {
    for (const [name, value] of Object.entries(patch)) {
      if (!Object.hasOwn(this.schema.properties, name)) continue;
      const current = this.read(name);
      if (current instanceof RealmObject && value) current.deepPatch(value);
      else this.assign(name, value);
    }
  }

  toObject(): Record<string, unknown> {
    const names = Object.keys(this.schema.properties);
    return Object.fromEntries(
      names.map(name => {
        const value = this.read(name);
        return [name, value instanceof RealmObject ? value.toObject() : value];
      }),
    );
  }

  /** Back to the defaults: the next access makes a new record. */
  reset() {
    const { name } = this.schema;
    const id = this.idString;
    this.db.write(() => this.db.delete(name, id));
  }

  private create(): Row {
    const { name } = this.schema;
    const row = createRow(this.schema, findSchema);
    if (createInWorker) {
      this.db.apply([{ schema: name, id: row._id, row }]);
      createInWorker(name, row);
      return row;
    }
    if (this.db.isWriting) this.db.create(name, row);
    else this.db.write(() => this.db.create(name, row));
    this.onCreated();
    return this.db.find(name, row._id)!;
  }

  private read(name: string): unknown {
    const value = this.realmModel[name];
    const nested = value ? nestedSchema(getMember(this.schema, name)) : null;
    const owner = nested && registeredClasses.get(nested)?.owner;
    if (!owner) return value;
    const object = new (owner as unknown as new () => RealmObject)();
    object.parent = { object: this, member: name };
    return object;
  }

  private assign(name: string, value: unknown) {
    this.db.requireTransaction();
    const stored = value instanceof RealmObject ? structuredClone(value.realmModel) : value;
    if (!canHold(getMember(this.schema, name), stored)) {
      console.warn(`${this.schema.name}.${name} can't hold ${JSON.stringify(stored)}`);
      return;
    }
    this.realmModel[name] = stored;
  }
}
