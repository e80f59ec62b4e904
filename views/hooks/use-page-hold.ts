import { useEffect, useEffectEvent, useState } from 'react';
import { getStartRecord } from 'shell/client/ipc';
import { v4 as uuid } from 'uuid';
import { Services } from 'views/services';

/**
 * A hold in the worker for as long as the view is shown and `isWanted`. `take` asks a service for
 * what is to last that long; the worker ends it whichever way the view goes. Gives the hold's id.
 */
export function usePageHold(take?: (holdId: string) => void, isWanted = true): string {
  const [holdId] = useState(() => uuid());
  const onBegun = useEffectEvent(() => take?.(holdId));
  useEffect(() => {
    if (!isWanted) return;
    const { actions } = Services.PageHoldsService;
    actions.begin(holdId, getStartRecord().windowId);
    onBegun();
    return () => actions.end(holdId);
  }, [holdId, isWanted]);
  return holdId;
}
