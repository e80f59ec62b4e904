import type { XServer } from './x-server';

/** What tells a window of the desktop from all others. */
export interface WindowIdentity {
  /** The X server gives the number of a closed window to the next program. */
  number: number;
  /** 0 when it isn't known. */
  process: number;
  windowClass: string;
  title: string;
}

export interface ListedWindow extends WindowIdentity {
  /** The first name in `WM_CLASS`: mostly that of the program's file. */
  instance: string;
  isFullScreen: boolean;
  isSteamGame: boolean;
}

/** The class of all windows of the studio itself. */
export const ownWindowClass = 'tarvo';

/** What a collection stores for a captured window. */
export function windowId({ number, process, windowClass, title }: WindowIdentity): string {
  return ['window', number, process, ...[windowClass, title].map(encodeURIComponent)].join(':');
}

/** Null for any other text. */
export function parseWindowId(id: string): WindowIdentity | null {
  const [, number, process, ...texts] = /^window:(\d+):(\d+):([^:]*):([^:]*)$/.exec(id) ?? [];
  if (!number) return null;
  try {
    const [windowClass, title] = texts.map(decodeURIComponent);
    return { number: Number(number), process: Number(process), windowClass, title };
  } catch {
    return null;
  }
}

/** The very window, whatever its title is by now; else one of its class and title. */
export function findWindow<Window extends WindowIdentity>(
  windows: Window[],
  wanted: WindowIdentity,
): Window | undefined {
  const ofClass = windows.filter(window => window.windowClass === wanted.windowClass);
  const isTheOne = ({ number, process, title }: Window) =>
    number === wanted.number &&
    (title === wanted.title || (process !== 0 && process === wanted.process));
  return ofClass.find(isTheOne) ?? ofClass.find(window => window.title === wanted.title);
}

/** The windows that the window manager lists, oldest first. */
export async function listWindows(server: XServer): Promise<ListedWindow[]> {
  const numbers = await server.readNumbers(server.root, '_NET_CLIENT_LIST');
  const windows = await Promise.all(numbers.map(number => readWindow(server, number)));
  return windows.filter(window => window !== null);
}

/** Null when it has closed meanwhile. */
export async function readWindow(server: XServer, number: number): Promise<ListedWindow | null> {
  try {
    const [names, title, oldTitle, states, steamGame, process] = await Promise.all([
      server.readProperty(number, 'WM_CLASS'),
      server.readProperty(number, '_NET_WM_NAME'),
      server.readProperty(number, 'WM_NAME'),
      server.readNumbers(number, '_NET_WM_STATE'),
      server.readNumbers(number, 'STEAM_GAME'),
      server.processOf(number),
    ]);
    const [instance = '', windowClass = ''] = names.toString('latin1').split('\0');
    return {
      number,
      process: process ?? 0,
      windowClass,
      instance,
      title: title.length > 0 ? title.toString() : oldTitle.toString('latin1'),
      isFullScreen: states.includes(server.atom('_NET_WM_STATE_FULLSCREEN')),
      isSteamGame: steamGame.length > 0,
    };
  } catch {
    return null;
  }
}
