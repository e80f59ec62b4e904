import { useEffect, useEffectEvent, useReducer, useRef, useState } from 'react';
import type { Observable } from 'rxjs';
import { formatDuration } from 'services/streaming/durations';
import { type Callback, countUp, debounce, throttle } from 'util/time';

/** The pause after which a button counts a double click as one, where a second one would do more. */
export const doubleClickTime = 200;

/** Made once a view: the first callback counts. */
export function useDebounce<A extends unknown[]>(wait: number, callback: Callback<A>) {
  return useState(() => debounce(wait, callback))[0];
}

export function useThrottle<A extends unknown[]>(wait: number, callback: Callback<A>) {
  return useState(() => throttle(wait, callback))[0];
}

/** While the condition holds: calls back and re-renders again and again, after each delay. */
export function useRenderInterval(callback: () => void, delay: number, condition = true) {
  const [count, render] = useReducer((value: number) => value + 1, 0);
  const latest = useRef(callback);
  latest.current = callback;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each render of the interval sets the next timer
  useEffect(() => {
    if (!condition) return;
    const timer = setTimeout(() => {
      latest.current();
      render();
    }, delay);
    return () => clearTimeout(timer);
  }, [count, delay, condition]);
}

/**
 * How long something has gone on, as text; empty during the first interval. It is asked once for the
 * milliseconds so far, and then the window counts: the system's clock can be set meanwhile.
 */
export function useElapsedTime(ask: () => Promise<number>, interval: number) {
  const [text, setText] = useState('');
  useEffect(() => {
    let isShown = true;
    let stop = () => {};
    void ask().then(elapsed => {
      if (!isShown) return;
      stop = countUp(elapsed, interval, milliseconds => setText(formatDuration(milliseconds)));
    });
    return () => {
      isShown = false;
      stop();
    };
  }, [ask, interval]);
  return text;
}

/** Hands over a promise that never settles once the view has gone. */
export function usePromise<T>(executor: () => Promise<T>, handler: (promise: Promise<T>) => void) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once a view
  useEffect(() => {
    let mounted = true;
    handler(
      new Promise((resolve, reject) => {
        executor().then(
          value => mounted && resolve(value),
          error => mounted && reject(error),
        );
      }),
    );
    return () => {
      mounted = false;
    };
  }, []);
}

export function useSubscription<T>(stream: Observable<T>, callback: (value: T) => void) {
  const onValue = useEffectEvent(callback);
  // biome-ignore lint/correctness/useExhaustiveDependencies: subscribes once a view
  useEffect(() => {
    const subscription = stream.subscribe(value => onValue(value));
    return () => subscription.unsubscribe();
  }, []);
}
