import { useEffect } from 'react';
import { getStartRecord } from 'shell/client/ipc';
import { Services } from 'views/services';

type Guard = () => Promise<boolean>;

let guard: Guard | undefined;

export const getCloseGuard = () => guard;

/**
 * Asked before the window closes, however the user closes it. Without one nothing would be lost. The main
 * window asks too, since the others close with it.
 */
export function useCloseGuard(mayClose: Guard | undefined) {
  const isUnsaved = mayClose !== undefined;
  useEffect(() => {
    Services.WindowsService.actions.noteUnsaved(getStartRecord().windowId, isUnsaved);
  }, [isUnsaved]);
  useEffect(() => {
    guard = mayClose;
    return () => {
      guard = undefined;
    };
  }, [mayClose]);
}
