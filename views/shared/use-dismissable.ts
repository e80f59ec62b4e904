import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';

/** Without a key it is always shown. */
export function useDismissable(key?: string) {
  const { DismissablesService } = Services;
  // The key may change, and a selector may not.
  useStoreState(() => DismissablesService.state);
  return {
    isShown: !key || DismissablesService.views.shouldShow(key),
    dismiss: () => key && DismissablesService.actions.dismiss(key),
  };
}
