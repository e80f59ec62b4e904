import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { getStore } from 'services/core';
import { Look } from 'services/core/store';

/**
 * A value of the state as React follows it. A rendering alone watches nothing: React drops some of them,
 * and nobody would end the watch.
 */
export function followState<T>(selector: () => T) {
  const look = new Look(selector);
  let isWatched = false;
  return {
    getSnapshot: () => (isWatched ? (look.value as T) : getStore().refresh(look)),
    subscribe(onChange: () => void): () => void {
      const stop = getStore().follow(look, onChange);
      isWatched = true;
      return () => {
        stop();
        isWatched = false;
      };
    },
  };
}

/** Follows the replicated state: re-renders when the selected value changes. The first selector counts. */
export function useStoreState<T>(selector: () => T): T {
  const [{ subscribe, getSnapshot }] = useState(() => followState(selector));
  return useSyncExternalStore(subscribe, getSnapshot);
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
