import type { Area } from 'util/rect';
import type { WindowState } from '../types';
import { getIpc } from './ipc';

/** What a page can ask of its own window. */
export type WindowOrder = 'show' | 'minimize' | 'restore' | 'toggle-maximize' | 'close' | 'reload';

export const orderWindow = (order: WindowOrder) => getIpc().send('window-order', order);

/** Moves or resizes the page's window; screen coordinates. */
export const placeWindow = (bounds: Partial<Area>) => getIpc().send('window-place', bounds);

export const isSeen = ({ visible, minimized }: Pick<WindowState, 'visible' | 'minimized'>) =>
  visible && !minimized;

/** Tells whether the page's window is on the screen: soon, and whenever it may have changed. */
export function watchIsSeen(listener: (isSeen: boolean) => void): () => void {
  let isAsking = true;
  const stop = getIpc().on('window-seen', (seen: boolean) => {
    isAsking = false;
    listener(seen);
  });
  void getIpc()
    .invoke<boolean>('window-is-seen')
    .then(seen => isAsking && listener(seen));
  return () => {
    isAsking = false;
    stop();
  };
}
