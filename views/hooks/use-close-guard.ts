import { useEffect } from 'react';

type Guard = () => Promise<boolean>;

let guard: Guard | undefined;

export const getCloseGuard = () => guard;

/** Asked before the window closes, however the user closes it. Without one nothing would be lost. */
export function useCloseGuard(mayClose: Guard | undefined) {
  useEffect(() => {
    guard = mayClose;
    return () => {
      guard = undefined;
    };
  }, [mayClose]);
}
