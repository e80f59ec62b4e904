import { useState } from 'react';
import { getStartRecord } from 'shell/client/ipc';
import { Services } from 'views/services';

type Params = Record<string, unknown>;

function useParams<T>(windowId: string, key?: string): T {
  const [params] = useState<Params>(
    () => Services.WindowsService.state[windowId]?.queryParams ?? {},
  );
  return (key === undefined ? params : params[key]) as T;
}

/** The parameters with which the dialog was opened, read once. */
export const useChildWindowParams = <T = Params>(key?: string) => useParams<T>('child', key);

/** The parameters of this one-off window, read once. */
export const useOneOffWindowParams = <T = Params>(key?: string) =>
  useParams<T>(getStartRecord().windowId, key);
