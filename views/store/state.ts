import { Fields } from './fields';
import { merge } from './merge';

type Setters<T> = {
  [Name in keyof T & string as `set${Capitalize<Name>}`]-?: (value: T[Name]) => void;
};

export interface StateOperations<T> {
  update(patch: Partial<T>): void;
  /** `change` gets a working copy, which it changes in place. */
  mutate(change: (state: T) => void): void;
  readonly getters: Readonly<T>;
}

export type ViewState<T> = T & Setters<T> & StateOperations<T>;

const states = new WeakSet<object>();

export const isState = (value: unknown): value is object => states.has(value as object);

/** Also for optional fields, which the initial record doesn't name. */
function createSetters<T extends object>(fields: Fields<T>): object {
  const isSetter = (name: PropertyKey) => typeof name === 'string' && /^set[A-Z]/.test(name);
  return new Proxy({} as Record<string, unknown>, {
    has: (_setters, name) => isSetter(name),
    get(setters, name: string) {
      const field = name[3].toLowerCase() + name.slice(4);
      setters[name] ??= (value: unknown) => fields.update({ [field]: value } as Partial<T>);
      return setters[name];
    },
    ownKeys: () => [],
  });
}

/**
 * The state of a view module: its fields, a setter for each, and ways to change several. A class
 * holds the fields in `state`, and adds its own methods and getters.
 */
export function injectState<Class extends { state: object }>(
  stateClass: new () => Class,
): Class & Omit<ViewState<Class['state']>, keyof Class>;
export function injectState<T extends object>(initial: T): ViewState<T>;
export function injectState(source: object): object {
  const owner = typeof source === 'function' ? new (source as new () => { state: object })() : null;
  const fields = new Fields(owner?.state ?? source);
  if (owner) {
    Object.defineProperty(owner, 'state', {
      get: () => fields.record,
      set: (state: object) => fields.update(state),
    });
  }
  const operations: StateOperations<object> = {
    update: patch => fields.update(patch),
    mutate: change => fields.mutate(change),
    getters: merge(fields.record) as object,
  };
  const members = [createSetters(fields), operations, fields.record, ...(owner ? [owner] : [])];
  const state = merge(...members) as object;
  states.add(state);
  return state;
}
