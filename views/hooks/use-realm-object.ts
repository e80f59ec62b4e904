import { useEffect, useReducer } from 'react';
import type { RealmObject } from 'services/realm';

/** Re-renders when the object's record in the local database changes. */
export function useRealmObject<T extends RealmObject>(object: T): T {
  const [, render] = useReducer((count: number) => count + 1, 0);
  useEffect(() => object.onChange(render), [object]);
  return object;
}
