import { isDeepEqual } from 'util/deep-equal';

/** A record as it is stored: plain values, lists, and nested records. */
export type Row = { _id: string } & Record<string, unknown>;

export interface RowChange {
  schema: string;
  id: string;
  /** Null: deleted. */
  row: Row | null;
}

/** Names of the changed members, or that the record is gone. */
export type RowListener = (change: { members: string[]; deleted: boolean }) => void;

/** Records of the typed schemas by id, changed in transactions; every window holds a copy. */
export class Database {
  private tables = new Map<string, Map<string, Row>>();
  private listeners = new Map<string, Set<RowListener>>();
  /** While a transaction runs: the records it has touched, as they were. */
  private before: Map<string, { schema: string; id: string; row: Row | null }> | null = null;

  /** Called after each transaction of this process with what it changed. */
  onCommit: ((changes: RowChange[]) => void) | null = null;

  load(tables: Record<string, Row[]>) {
    for (const [schema, rows] of Object.entries(tables)) {
      this.apply(rows.map(row => ({ schema, id: row._id, row })));
    }
  }

  dump(schemas: Iterable<string> = this.tables.keys()): Record<string, Row[]> {
    const rows = [...schemas].map(schema => [schema, [...this.table(schema).values()]]);
    return Object.fromEntries(rows);
  }

  get isWriting() {
    return this.before !== null;
  }

  /** The record with that id, or the first one of its schema. */
  find(schema: string, id?: string): Row | undefined {
    const table = this.table(schema);
    const row = id === undefined ? table.values().next().value : table.get(id);
    if (row) this.remember(schema, row._id, row);
    return row;
  }

  create(schema: string, row: Row) {
    this.requireTransaction();
    this.remember(schema, row._id, null);
    this.table(schema).set(row._id, row);
  }

  delete(schema: string, id: string) {
    this.requireTransaction();
    const row = this.table(schema).get(id);
    if (!row) return;
    this.remember(schema, id, row);
    this.table(schema).delete(id);
  }

  requireTransaction() {
    if (!this.before) throw new Error('Records can be changed in a write transaction only');
  }

  /** All changes of the function take effect together; none does when it fails. */
  write(change: () => void) {
    if (this.before) throw new Error('A write transaction is already open');
    this.before = new Map();
    let done = false;
    try {
      change();
      done = true;
    } finally {
      const touched = [...this.before.values()];
      this.before = null;
      if (!done) for (const { schema, id, row } of touched) this.put(schema, id, row);
      else this.finish(touched);
    }
  }

  /** Takes over changes that another process has committed. */
  apply(changes: RowChange[]) {
    for (const { schema, id, row } of changes) {
      const last = this.table(schema).get(id) ?? null;
      this.put(schema, id, row);
      this.notify(schema, id, last, row);
    }
  }

  /** Takes over the whole content of another process. */
  replaceAll(tables: Record<string, Row[]>) {
    const gone: RowChange[] = [];
    for (const [schema, table] of this.tables) {
      const kept = new Set(tables[schema]?.map(row => row._id));
      for (const id of table.keys()) if (!kept.has(id)) gone.push({ schema, id, row: null });
    }
    this.apply(gone);
    this.load(tables);
  }

  /** Without an id, follows the first record of the schema. */
  listen(schema: string, id: string | undefined, listener: RowListener): () => void {
    const key = `${schema} ${id ?? ''}`;
    const listeners = this.listeners.get(key) ?? new Set();
    this.listeners.set(key, listeners.add(listener));
    return () => listeners.delete(listener);
  }

  private table(schema: string) {
    let table = this.tables.get(schema);
    if (!table) {
      table = new Map();
      this.tables.set(schema, table);
    }
    return table;
  }

  private put(schema: string, id: string, row: Row | null) {
    if (row) this.table(schema).set(id, row);
    else this.table(schema).delete(id);
  }

  private remember(schema: string, id: string, row: Row | null) {
    const key = `${schema} ${id}`;
    if (!this.before || this.before.has(key)) return;
    this.before.set(key, { schema, id, row: row && structuredClone(row) });
  }

  private finish(touched: { schema: string; id: string; row: Row | null }[]) {
    const changes: RowChange[] = [];
    for (const { schema, id, row: last } of touched) {
      const row = this.table(schema).get(id) ?? null;
      if (isDeepEqual(last, row)) continue;
      changes.push({ schema, id, row });
      this.notify(schema, id, last, row);
    }
    if (changes.length > 0) this.onCommit?.(changes);
  }

  private notify(schema: string, id: string, last: Row | null, row: Row | null) {
    const names = new Set([...Object.keys(last ?? {}), ...Object.keys(row ?? {})]);
    const members = [...names].filter(name => !isDeepEqual(last?.[name], row?.[name]));
    if (members.length === 0) return;
    const isFirst = !row || this.table(schema).values().next().value === row;
    const listeners = [
      ...(this.listeners.get(`${schema} ${id}`) ?? []),
      ...((isFirst && this.listeners.get(`${schema} `)) || []),
    ];
    for (const listener of listeners) {
      try {
        listener({ members, deleted: row === null });
      } catch (error) {
        console.error(`A listener of ${schema} failed`, error);
      }
    }
  }
}
