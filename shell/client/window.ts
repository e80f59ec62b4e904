import type { Area } from 'util/rect';
import { getIpc } from './ipc';

/** What a page can ask of its own window. */
export type WindowOrder = 'show' | 'minimize' | 'restore' | 'toggle-maximize' | 'close' | 'reload';

export const orderWindow = (order: WindowOrder) => getIpc().send('window-order', order);

/** Moves or resizes the page's window; screen coordinates. */
export const placeWindow = (bounds: Partial<Area>) => getIpc().send('window-place', bounds);
