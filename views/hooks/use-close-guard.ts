import { useEffect } from 'react';

type Guard = () => Promise<boolean>;

let guard: Guard | undefined;

export const mayCloseWindow = async () => (await guard?.()) ?? true;

/** The title bar asks this before it closes the window. The window manager doesn't. */
export function useCloseGuard(mayClose: Guard) {
  useEffect(() => {
    guard = mayClose;
    return () => {
      guard = undefined;
    };
  }, [mayClose]);
}
