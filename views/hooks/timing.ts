import { useEffect, useReducer, useRef, useState } from 'react';
import type { Observable } from 'rxjs';
import { type Callback, debounce, throttle } from 'util/time';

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

/** A text that changes with the time, read again at each interval. Empty during the first. */
export function useClockText(read: () => string, interval: number) {
  const [text, setText] = useState('');
  useEffect(() => {
    const timer = setInterval(() => setText(read()), interval);
    return () => clearInterval(timer);
  }, [read, interval]);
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
  // biome-ignore lint/correctness/useExhaustiveDependencies: subscribes once a view
  useEffect(() => {
    const subscription = stream.subscribe(callback);
    return () => subscription.unsubscribe();
  }, []);
}
