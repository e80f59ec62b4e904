import { keepEqualParts } from 'util/equal-parts';
import { FieldSignal, Signal } from './signal';

/** While a change of several writes is open: what ends it for each state that it has touched. */
let endings: Set<() => void> | null = null;

/** Within `change` fields give working copies, which may be changed in place. */
function asOneChange<T>(change: () => T): T {
  if (endings) return change();
  const own = new Set<() => void>();
  endings = own;
  try {
    return change();
  } finally {
    endings = null;
    for (const end of own) end();
  }
}

/** Marks a method that changes view state in place; its writes count as one change. */
export function mutation() {
  return (_target: object, _name: string, descriptor: PropertyDescriptor) => {
    const method = descriptor.value as (...args: unknown[]) => unknown;
    descriptor.value = function (this: unknown, ...args: unknown[]) {
      return asOneChange(() => method.apply(this, args));
    };
  };
}

/** The state under view modules and controllers: a record that is replaced, never changed. */
export class Fields<T extends object> {
  /** Told once for each change, whichever fields it touched. */
  readonly changed = new Signal();

  /** Reads and writes the fields as if they were a plain record's. */
  readonly record: T = new Proxy({} as T, {
    get: (_target, name) => (typeof name === 'string' ? this.read(name as keyof T) : undefined),
    set: (_target, name, value) => this.write(name, value),
    deleteProperty: (_target, name) => this.write(name, undefined),
    has: (_target, name) => name in this.current || name in this.drafts,
    ownKeys: () => Object.keys({ ...this.current, ...this.drafts }),
    getOwnPropertyDescriptor: (_target, name) =>
      name in this.record ? { configurable: true, enumerable: true, writable: true } : undefined,
  });

  current: T;
  private drafts: Partial<T> = {};
  private signals = new Map<keyof T, FieldSignal>();

  constructor(initial: T) {
    this.current = { ...initial };
  }

  update(patch: Partial<T>) {
    if (endings) {
      endings.add(this.endChange);
      Object.assign(this.drafts, patch);
      return;
    }
    const names = (Object.keys(patch) as (keyof T)[]).filter(
      name => !Object.is(this.current[name], patch[name]),
    );
    if (names.length === 0) return;
    this.current = { ...this.current, ...patch };
    for (const name of names) this.signals.get(name)?.notify();
    this.changed.notify();
  }

  mutate(change: (state: T) => void) {
    asOneChange(() => change(this.record));
  }

  private read(name: keyof T): unknown {
    if (!this.signals.has(name)) this.signals.set(name, new FieldSignal());
    this.signals.get(name)!.read();
    if (name in this.drafts) return this.drafts[name];
    if (!endings || !Object.hasOwn(this.current, name)) return this.current[name];
    this.write(name, keepEqualParts(undefined, this.current[name]));
    return this.drafts[name];
  }

  private write(name: PropertyKey, value: unknown) {
    this.update({ [name]: value } as Partial<T>);
    return true;
  }

  private endChange = () => {
    const patch = this.drafts;
    this.drafts = {};
    for (const name of Object.keys(patch) as (keyof T)[]) {
      patch[name] = keepEqualParts(this.current[name], patch[name]);
    }
    this.update(patch);
  };
}
