import { useLayoutEffect } from 'react';
import { useForceUpdate, useOnCreate } from './hooks';
import { isLive } from './merge';
import { recordReads, type Signal } from './signal';

/** What one view has read. Nothing is listened to before it appears: React drops some renderings. */
class Reads {
  isRendering = true;
  private isMounted = false;
  private revisions = new Map<Signal, number>();
  private followed = new WeakMap<object, object>();

  constructor(private render: () => void) {}

  /** The same object, but what is read through it renders the view again when it changes. */
  follow<T extends object>(object: T): T {
    if (!this.followed.has(object)) this.followed.set(object, new Proxy(object, this.handler));
    return this.followed.get(object) as T;
  }

  mount() {
    this.isMounted = true;
    for (const [signal, revision] of this.revisions) {
      signal.listeners.add(this.render);
      if (signal.revision !== revision) this.render();
    }
    return () => {
      this.isMounted = false;
      for (const signal of this.revisions.keys()) signal.listeners.delete(this.render);
    };
  }

  private add = (signal: Signal) => {
    if (this.revisions.has(signal)) return;
    this.revisions.set(signal, signal.revision);
    if (this.isMounted) signal.listeners.add(this.render);
  };

  private handler: ProxyHandler<object> = {
    get: (object, name) => {
      const value: unknown = recordReads(this.add, () => Reflect.get(object, name));
      return isLive(value) || typeof value === 'function' ? this.follow(value) : value;
    },
    // What a method reads for a click is nothing that the view shows.
    apply: (method: () => unknown, self, args) => {
      const call = () => Reflect.apply(method, self, args);
      return this.isRendering ? recordReads(this.add, call) : call();
    },
  };
}

export function useReads<T extends object>(object: T): T {
  const render = useForceUpdate();
  const reads = useOnCreate(() => new Reads(render));
  reads.isRendering = true;
  useLayoutEffect(() => {
    reads.isRendering = false;
  });
  useLayoutEffect(() => reads.mount(), [reads]);
  return reads.follow(object);
}
