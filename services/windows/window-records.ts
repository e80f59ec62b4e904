import type { WindowOptions } from 'shell/client/desktop';
import type { WindowView } from './view-names';

export interface WindowSize {
  width: number;
  height: number;
  minWidth?: number;
  minHeight?: number;
}

/** What a window shows. Its own page reads it here. */
export interface WindowRecord {
  /** The empty text shows nothing. */
  componentName: WindowView | 'Main' | '';
  title?: string;
  size?: WindowSize;
  /** For the view. */
  queryParams?: Record<string, unknown>;
  /** Of the display that the window is on. */
  scaleFactor: number;
  isShown: boolean;
  /** Web pages that lie over the window are hidden, so that what the window draws itself can be seen. */
  hideStyleBlockers: boolean;
  resizable?: boolean;
  maximizable?: boolean;
  /** What the user has made there is lost with the window. */
  isUnsaved?: boolean;
}

/** The window that shows one dialog after the other. */
export interface ChildWindowRecord extends WindowRecord {
  /** Is to lie over the middle of the main window. */
  center?: boolean;
  /** Closing returns to the dialog that was shown before. */
  preservePrevWindow?: boolean;
  prevWindowOptions?: ChildWindowRecord;
  /** This dialog was shown before and is back. */
  isPreserved?: boolean;
}

export interface OneOffWindowRecord extends WindowRecord {
  position?: { x: number; y: number };
  isFullScreen?: boolean;
  /** The user can't close the window. */
  persistWebContents?: boolean;
  /** It belongs to the game overlay, and outlasts a switch of the collection. */
  isOverlay?: boolean;
}

export type OneOffWindowOptions = Partial<OneOffWindowRecord> &
  Pick<
    WindowOptions,
    'x' | 'y' | 'minWidth' | 'minHeight' | 'alwaysOnTop' | 'skipTaskbar' | 'show'
  >;

export type OverlayWindowOptions = Partial<OneOffWindowRecord> &
  Omit<WindowOptions, 'url' | 'show'>;

export const DEFAULT_WINDOW_OPTIONS: WindowRecord = {
  componentName: '',
  scaleFactor: 1,
  isShown: true,
  hideStyleBlockers: false,
};
