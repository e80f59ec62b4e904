import { useLayoutEffect, useReducer } from 'react';
import type { RealmObject } from 'services/realm';

/** Re-renders when the object's record in the local database changes. */
export function useRealmObject<T extends RealmObject>(object: T): T {
  const [, render] = useReducer((count: number) => count + 1, 0);
  // Not in an effect that runs a little later: what changes until then would be missed.
  useLayoutEffect(() => object.onChange(render), [object]);
  return object;
}
