import { Services } from 'views/services';
import { useSubscription } from './timing';

/** Closes the dialog, and what lies over it, when that source is removed; without an id, when any is. */
export function useCloseOnSourceRemoval(sourceId?: string) {
  useSubscription(Services.SourcesService.sourceRemoved, removed => {
    if (sourceId && removed.sourceId !== sourceId) return;
    Services.WindowsService.actions.closeDialogs();
  });
}
