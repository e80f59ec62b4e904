import { keepEqualParts } from 'util/equal-parts';
import type { SentArguments } from './sent-arguments';

/** A named, serialisable change of the state. */
export interface MutationRecord {
  type: string;
  payload: MutationPayload;
}

export interface MutationPayload extends SentArguments {
  /** For helper objects: what identifies the thing that they stand for. */
  constructorArgs?: unknown[];
  /** The change stays in this window. */
  __storeSyncIgnore?: true;
}

export type MutationHandler = (payload: MutationPayload) => void;

export interface StoreModule {
  /** Helper classes have none: they change their parent service's. */
  state: object | null;
  mutations: Record<string, MutationHandler>;
}

/** A getter with what it gave last. */
export class Look<T> {
  value: T | undefined;
  /** What it read for that. */
  entries = new Set<string>();
  /** How many changes there had been. */
  changeCount = -1;

  constructor(readonly getter: () => T) {}
}

interface Watch {
  look: Look<unknown>;
  callback: (value: unknown) => void;
}

function shareOne(a: Set<string>, b: Set<string>) {
  for (const entry of b) if (a.has(entry)) return true;
  return false;
}

/** The window's own flags; no other window ever sees or replaces them. */
interface WindowFlags {
  /** The worker's whole state has arrived. */
  bulkLoadFinished: boolean;
  /** The window's translator holds the dictionaries. */
  i18nReady: boolean;
}

/**
 * One window's copy of the whole state: an entry for each service, changed in place by mutations.
 *
 * A watch runs once for each batch of changes that touched an entry it read. Its value is compared
 * with the last one and keeps the parts that are equal, so that views re-render only what changed.
 */
export class Store {
  readonly state: Record<string, unknown> & WindowFlags = {
    bulkLoadFinished: false,
    i18nReady: false,
  };

  /**
   * The worker's store hands each change that other windows need to this, as JSON. The change itself
   * runs on what that text says, so that it has the same effect in every window.
   */
  relay: ((record: string) => void) | null = null;

  /** Outside the worker a change that concerns every window is the worker's to make. */
  commitInWorker: ((record: MutationRecord) => void) | null = null;

  private handlers = new Map<string, MutationHandler>();
  private watches = new Set<Watch>();
  private touched = new Set<string>();
  private reading: Set<string> | null = null;
  private changeCount = 0;
  private flushScheduled = false;

  registerModule(name: string, module: StoreModule) {
    if (module.state) this.state[name] = module.state;
    for (const [type, handler] of Object.entries(module.mutations)) {
      this.handlers.set(type, handler);
    }
  }

  /** Reads an entry so that a running watch depends on it. */
  read(entry: string): unknown {
    this.reading?.add(entry);
    return this.state[entry];
  }

  /** Tells the watches that an entry changed. */
  touch(entry: string) {
    this.changeCount++;
    this.touched.add(entry);
    if (this.flushScheduled) return;
    this.flushScheduled = true;
    queueMicrotask(() => this.flush());
  }

  replace(entry: string, value: unknown) {
    this.state[entry] = value;
    this.touch(entry);
  }

  setFlag(flag: keyof WindowFlags, value: boolean) {
    this.state[flag] = value;
    this.touch(flag);
  }

  commit(type: string, payload: MutationPayload) {
    if (payload.__storeSyncIgnore) return this.run(type, payload);
    if (this.commitInWorker) return this.commitInWorker({ type, payload });
    if (!this.relay) return this.run(type, payload);

    const text = JSON.stringify({ type, payload });
    try {
      this.run(type, (JSON.parse(text) as MutationRecord).payload);
    } finally {
      // Also after an error: the other windows then stop at the same point.
      this.relay(text);
    }
  }

  /** Applies a record that came from the worker. */
  commitMutation({ type, payload }: MutationRecord) {
    this.run(type, payload);
  }

  private run(type: string, payload: MutationPayload) {
    const handler = this.handlers.get(type);
    if (!handler) throw new Error(`Unknown mutation: ${type}`);
    this.touch(type.slice(0, type.indexOf('.')));
    handler(payload);
  }

  /**
   * Calls back after the current synchronous work when the getter's value has changed, once for a
   * batch of changes. The getter's value is copied: a view can keep it.
   */
  watch<T>(
    getter: () => T,
    callback: (value: T) => void,
  ): { value: T; current: () => T; stop: () => void } {
    const look = new Look(getter);
    const stop = this.follow(look, callback);
    return { value: look.value as T, current: () => look.value as T, stop };
  }

  /** The same for a look that somebody holds: its value is up to date until the answer is called. */
  follow<T>(look: Look<T>, callback: (value: T) => void): () => void {
    this.refresh(look);
    const watch = { look, callback } as Watch;
    this.watches.add(watch);
    return () => this.watches.delete(watch);
  }

  /** Runs the getter unless nothing has changed since. Of the last value the next keeps the parts that are equal. */
  refresh<T>(look: Look<T>): T {
    if (look.changeCount !== this.changeCount) this.evaluate(look);
    return look.value as T;
  }

  /** Runs the due watches now instead of after the current synchronous work. */
  flush() {
    this.flushScheduled = false;
    if (this.touched.size === 0) return;
    const touched = this.touched;
    this.touched = new Set();
    for (const watch of [...this.watches]) {
      if (!this.watches.has(watch) || !shareOne(touched, watch.look.entries)) continue;
      try {
        if (this.evaluate(watch.look)) watch.callback(watch.look.value);
      } catch (error) {
        // One failing watch must not keep the others from hearing of the change.
        console.error('A state watch failed', error);
      }
    }
  }

  private evaluate(look: Look<unknown>): boolean {
    const outer = this.reading;
    this.reading = new Set();
    const { changeCount } = this;
    try {
      const next = keepEqualParts(look.value, look.getter());
      const changed = next !== look.value;
      look.value = next;
      look.changeCount = changeCount;
      return changed;
    } finally {
      look.entries = this.reading;
      this.reading = outer;
    }
  }
}
