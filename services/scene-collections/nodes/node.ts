import { isRecord } from 'util/records';

/** One part of the studio as plain data, which can hold further nodes. It lives for one save or load. */
export abstract class Node<Data extends object = object, Context = void> {
  /** Of the form in which this class writes its data. */
  abstract readonly schemaVersion: number;

  data!: Data;

  /** Fills `data` from the studio. */
  abstract save(context: Context): Promise<void>;

  /** Brings `data` into the studio. */
  abstract load(context: Context): Promise<void>;

  /** Brings the data of an older version up to date. Nodes inside it are so already. */
  migrate(_version: number) {}

  /** The name of the class is part of the file. */
  protected get nodeType(): string {
    return this.constructor.name;
  }

  toJSON() {
    return { schemaVersion: this.schemaVersion, nodeType: this.nodeType, ...this.data };
  }

  fromJSON({ schemaVersion, nodeType: _, ...data }: Record<string, unknown>) {
    this.data = data as Data;
    this.migrate(Number(schemaVersion));
  }
}

/** Runs once every record of the list has been loaded. */
type DeferredStep = () => Promise<void>;

/** A list with one record for each of some things of the studio. */
export abstract class ArrayNode<Stored, Item, Context = void> extends Node<
  { items: Stored[] },
  Context
> {
  abstract getItems(context: Context): Item[];

  /** Without a record, the item is left out. */
  abstract saveItem(item: Item, context: Context): Promise<Stored | undefined>;

  abstract loadItem(record: Stored, context: Context): Promise<DeferredStep | undefined>;

  async save(context: Context) {
    const records = await Promise.all(
      this.getItems(context).map(item => this.saveItem(item, context)),
    );
    this.data = { items: records.filter(record => record !== undefined) };
  }

  async load(context: Context) {
    const steps = [];
    for (const record of this.data.items) steps.push(await this.loadItem(record, context));
    for (const step of steps) await step?.();
  }
}

/** For the record of another node: a new node, saved. */
export async function saved<Context, T extends Node<object, Context>>(
  node: T & Node<object, Context>,
  context: Context,
): Promise<T> {
  await node.save(context);
  return node;
}

export type NodeTable = Record<string, new () => Node<object, never>>;

/** Files still hold it, and nothing reads it. */
const retiredType = 'FiltersNode';

/**
 * Reads JSON in which each object that names a class of the table becomes a node. `mend` gets each
 * entry of a list before the node that it belongs to does.
 */
export function parse<T = unknown>(
  text: string,
  table: NodeTable,
  mend = (entry: unknown) => entry,
): T {
  // Several times as fast as a reviver, which is called for every number too.
  const revive = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(part => mend(revive(part)));
    if (!isRecord(value)) return value;
    for (const key in value) {
      if (typeof value[key] === 'object') value[key] = revive(value[key]);
    }
    const { nodeType } = value;
    if (!nodeType || nodeType === retiredType) return value;
    if (typeof nodeType !== 'string' || !Object.hasOwn(table, nodeType)) {
      console.warn(`Found unrecognized node in JSON: ${nodeType}`);
      return value;
    }
    const node = new table[nodeType]();
    node.fromJSON(value);
    return node;
  };
  return revive(JSON.parse(text)) as T;
}
