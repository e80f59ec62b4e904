import { getIpc } from './ipc';

/** What a page can ask of its own window. */
export type WindowOrder = 'show' | 'minimize' | 'restore' | 'toggle-maximize' | 'close' | 'reload';

export interface WindowRect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export const orderWindow = (order: WindowOrder) => getIpc().send('window-order', order);

/** Moves or resizes the page's window; screen coordinates. */
export const placeWindow = (bounds: Partial<WindowRect>) => getIpc().send('window-place', bounds);
