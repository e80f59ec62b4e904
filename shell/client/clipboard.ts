import type { ClipboardContent } from '../types';
import { getIpc } from './ipc';

/** A short text, whichever program has the focus: users go elsewhere while they wait for one. */
export const writeClipboardText = (text: string) => getIpc().invoke<void>('clipboard-write', text);

/** For pages. */
export const readClipboardText = () => navigator.clipboard.readText();

/** Also for the worker, whichever program has the focus. Empty in a run without a display. */
export const readClipboard = () => getIpc().invoke<ClipboardContent>('clipboard-read');

export const clearClipboard = () => getIpc().send('clipboard-clear');
