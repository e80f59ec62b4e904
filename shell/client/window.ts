import type { Area } from 'util/rect';
import type { WindowState } from '../types';
import { getIpc } from './ipc';

/** What a page can ask of its own window. */
export type WindowOrder =
  /** For a page that has begun: after a reload the window stays as it is, and so do the keys. */
  'appear' | 'show' | 'minimize' | 'restore' | 'toggle-maximize' | 'close' | 'reload';

export const orderWindow = (order: WindowOrder) => getIpc().send('window-order', order);

/** Moves or resizes the page's window; screen coordinates. */
export const placeWindow = (bounds: Partial<Area>) => getIpc().send('window-place', bounds);

export const isSeen = ({ visible, minimized }: Pick<WindowState, 'visible' | 'minimized'>) =>
  visible && !minimized;

/** Tells how the page's window is: soon, and whenever that may have changed. */
export function watchWindow(listener: (state: WindowState) => void): () => void {
  let isAsking = true;
  const stop = getIpc().on('window-state', (state: WindowState) => {
    isAsking = false;
    listener(state);
  });
  void getIpc()
    .invoke<WindowState>('window-state')
    .then(state => isAsking && listener(state));
  return () => {
    isAsking = false;
    stop();
  };
}

/** The user wants to close the page's window: it is up to the listener whether and how that happens. */
export function onCloseWindow(listener: () => void): () => void {
  const stop = getIpc().on('closeWindow', listener);
  getIpc().send('window-page-closes', true);
  return () => {
    stop();
    getIpc().send('window-page-closes', false);
  };
}
