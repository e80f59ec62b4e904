import { getStore } from 'services/core';
import { useStoreState } from 'views/hooks/use-store-state';

/** The worker's state and the dictionaries have arrived: content can be shown. */
export function useWindowReady(): boolean {
  return useStoreState(() => {
    const store = getStore();
    return !!store.read('bulkLoadFinished') && !!store.read('i18nReady');
  });
}
