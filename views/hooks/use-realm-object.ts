import { useLayoutEffect } from 'react';
import type { RealmObject } from 'services/realm';
import { useForceUpdate } from 'views/store/hooks';

/** Re-renders when the object's record in the local database changes. */
export function useRealmObject<T extends RealmObject>(object: T): T {
  const render = useForceUpdate();
  // Not in an effect that runs a little later: what changes until then would be missed.
  useLayoutEffect(() => object.onChange(render), [object, render]);
  return object;
}
