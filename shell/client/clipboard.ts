import type { ClipboardContent } from '../types';
import { getIpc } from './ipc';

export type { ClipboardContent };

/** For pages. */
export const writeClipboardText = (text: string) => navigator.clipboard.writeText(text);

/** For pages. */
export const readClipboardText = () => navigator.clipboard.readText();

/** Also for the worker, whichever program has the focus. Empty in a run without a display. */
export const readClipboard = () => getIpc().invoke<ClipboardContent>('clipboard-read');

export const clearClipboard = () => getIpc().send('clipboard-clear');
