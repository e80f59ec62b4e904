import { useEffect } from 'react';
import { getStartRecord } from 'shell/client/ipc';
import { Services } from 'views/services';
import { useStoreState } from './use-store-state';

let handIns: Promise<unknown> = Promise.resolve();

/** The loading mode and the end of the studio wait until this page has sent the user's edit. It must not reject. */
export function finishBeforeLoading(handIn: Promise<unknown>) {
  const earlier = handIns;
  handIns = handIn.then(() => earlier);
}

/**
 * Whether the studio is loading. The view that asks takes its others away then, and the worker waits for
 * what they hand in.
 */
export function useLoading(): boolean {
  const loading = useStoreState(() => Services.AppService.state.loading);
  // Runs after the clean-up of the views that have gone.
  useEffect(() => {
    const { windowId } = getStartRecord();
    const { noteViews } = Services.AppService.actions;
    let isCurrent = true;
    // The modules of those views end, and hand in, in the microtasks before this one.
    const viewsEnd = Promise.resolve().then(() => handIns);
    if (!loading) noteViews(windowId, true);
    else void viewsEnd.then(() => isCurrent && noteViews(windowId, false));
    return () => {
      isCurrent = false;
    };
  }, [loading]);
  return loading;
}
