import { getIpc } from './ipc';

export interface CaptureRequest {
  types: ('window' | 'screen')[];
  fetchWindowIcons?: boolean;
}

/** A window or a screen. Its pictures are data addresses. */
export interface CaptureSource {
  /** What the engine takes as `capture_source_list`, or `chosenAtDesktop`. */
  id: string;
  name: string;
  /** A window that is minimized or on another workspace has none. */
  thumbnail?: string;
  /** Of a screen: the id of its display. */
  display_id?: string;
  /** Of a screen: all that a setting may call it. */
  names?: string[];
  appIcon?: string;
  /** Packages that capturing it needs and that aren't installed. */
  missing?: string;
}

/** The one screen of a Wayland session: the user chooses at the desktop what it shows. */
export const chosenAtDesktop = 'portal';

/** What can be captured just now. Rejects without a display. */
export const getCaptureSources = (request: CaptureRequest) =>
  getIpc().invoke<CaptureSource[]>('DESKTOP_CAPTURER_GET_SOURCES', request);
