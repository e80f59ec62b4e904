import { useEffect } from 'react';
import { Services } from 'views/services';
import { useSubscription } from './timing';
import { useStoreState } from './use-store-state';

const close = () => Services.WindowsService.actions.closeDialogs();

/** Closes the dialog, and what lies over it, when that source is removed; without an id, when any is. */
export function useCloseOnSourceRemoval(sourceId?: string) {
  const { SourcesService } = Services;
  // From the state, as it may go while the dialog is loading: nobody listens then.
  const isGone = useStoreState(() => !!sourceId && !SourcesService.views.getSource(sourceId));
  useEffect(() => {
    if (isGone) close();
  }, [isGone]);
  useSubscription(SourcesService.sourceRemoved, () => {
    if (!sourceId) close();
  });
}
