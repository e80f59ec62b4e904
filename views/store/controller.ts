import { type Context, useContext, useRef, useSyncExternalStore } from 'react';
import { Fields } from './fields';
import { merge } from './merge';

interface StoreOperations<T> {
  /** Takes a function that changes a working copy in place, or a patch. */
  setState(change: ((state: T) => void) | Partial<T>): void;
  update<Name extends keyof T>(name: Name, value: T[Name]): void;
  /** A hook: renders the view again when the selected value is another one. */
  useState<Value>(
    selector: (state: T) => Value,
    isEqual?: (last: Value, next: Value) => boolean,
  ): Value;
  getState(): T;
  subscribe(listener: () => void): () => void;
}

type ControllerStore<T> = Readonly<T> & StoreOperations<T>;

type Source<T> = Pick<StoreOperations<T>, 'getState' | 'subscribe'>;

function useSelection<T, Value>(
  { getState, subscribe }: Source<T>,
  selector: (state: T) => Value,
  isEqual: (last: Value, next: Value) => boolean = Object.is,
) {
  const last = useRef<{ state: T; selector: unknown; value: Value }>(null);
  return useSyncExternalStore(subscribe, () => {
    const state = getState();
    const known = last.current;
    if (known?.state === state && known.selector === selector) return known.value;
    const next = selector(state);
    const value = known && isEqual(known.value, next) ? known.value : next;
    last.current = { state, selector, value };
    return value;
  });
}

/** The local state of a controller. */
export function initStore<T extends object>(initial: T): ControllerStore<T> {
  const fields = new Fields(initial);
  const source: Source<T> = {
    getState: () => fields.current,
    subscribe(listener) {
      fields.changed.listeners.add(listener);
      return () => void fields.changed.listeners.delete(listener);
    },
  };
  const operations: StoreOperations<T> = {
    ...source,
    setState: change =>
      typeof change === 'function' ? fields.mutate(change) : fields.update(change),
    update: (name, value) => fields.update({ [name]: value } as unknown as Partial<T>),
    useState: (useSelection<T, unknown>).bind(null, source) as StoreOperations<T>['useState'],
  };
  return merge(fields.record, operations) as ControllerStore<T>;
}

const started = new WeakSet<object>();

function start(controller: { init?: () => unknown }) {
  started.add(controller);
  const members = Object.getOwnPropertyDescriptors(Object.getPrototypeOf(controller));
  for (const [name, { value }] of Object.entries(members)) {
    if (name === 'constructor' || typeof value !== 'function') continue;
    Object.assign(controller, { [name]: value.bind(controller) });
  }
  controller.init?.();
}

/** The controller that the nearest provider offers, with bound methods. Its `init` runs once. */
export function useController<T extends object>(context: Context<T | null>): T {
  const controller = useContext(context);
  if (!controller) {
    throw new Error(
      'No controller found in context. Did you forget to wrap your component in a controller provider?',
    );
  }
  if (!started.has(controller)) start(controller);
  return controller;
}
