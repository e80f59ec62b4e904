import { useEffect } from 'react';
import { Services } from 'views/services';
import { useSubscription } from './timing';

const close = () => Services.WindowsService.actions.closeDialogs();

/** Closes the dialog, and what lies over it, when that source is removed; without an id, when any is. */
export function useCloseOnSourceRemoval(sourceId?: string) {
  const { SourcesService } = Services;
  // It may have gone while the dialog was loading.
  useEffect(() => {
    if (sourceId && !SourcesService.views.getSource(sourceId)) close();
  }, [sourceId]);
  useSubscription(SourcesService.sourceRemoved, removed => {
    if (!sourceId || removed.sourceId === sourceId) close();
  });
}
