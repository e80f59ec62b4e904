import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { getStore } from 'services/core';

/** Follows the replicated state: re-renders when the selected value changes. The first selector counts. */
export function useStoreState<T>(selector: () => T): T {
  const [source] = useState(() => {
    const listeners = new Set<() => void>();
    let watch: { current: () => T; stop: () => void } | null = null;
    const open = () => {
      watch ??= getStore().watch(selector, () => {
        for (const listener of listeners) listener();
      });
      return watch;
    };
    return {
      getSnapshot: () => open().current(),
      subscribe: (listener: () => void) => {
        listeners.add(listener);
        open();
        return () => {
          listeners.delete(listener);
          if (listeners.size > 0) return;
          watch?.stop();
          watch = null;
        };
      },
    };
  });
  return useSyncExternalStore(source.subscribe, source.getSnapshot);
}

/** Calls back after a render in which the selected value is another one; never for the first. */
export function useWatchStore<T>(selector: () => T, callback: (value: T, last: T) => void) {
  const value = useStoreState(selector);
  const last = useRef(value);
  useEffect(() => {
    if (Object.is(last.current, value)) return;
    const before = last.current;
    last.current = value;
    callback(value, before);
  });
}
