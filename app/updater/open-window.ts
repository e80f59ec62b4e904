/*
 * Runs the updater's small window as a page in a separate browser and links it to the update
 * steps. State travels to the page as a push, either when the caller wants one or when the page
 * requests it; that request also makes the window visible. Closing by the user or by the download
 * button ends in `exit`, while `close` by the caller only shuts the browser down.
 */
import { join } from 'node:path';
import { productName } from 'app/main/build-info';
import { getAddress } from 'services/hosts/addresses';
import { createShell, type Shell, type ShellWindow } from 'shell/index';
import { ownWindowClass } from 'util/desktop/windows';
import type { Area } from 'util/rect';
import type { UpdateContext } from './context';
import type { UpdateState } from './window/state';

export interface UpdaterWindowHandle {
  /** False when it could not be opened. */
  isOpen: Promise<boolean>;
  pushState(): void;
  /** Settled when its browser has ended. */
  close(): Promise<void>;
}

interface Options {
  alwaysOnTop?: boolean;
  getState?(): UpdateState;
}

/** In a browser of its own. When the user closes it, the program ends. */
export function openUpdaterWindow(
  { folders, log, exit }: UpdateContext,
  { alwaysOnTop, getState }: Options,
): UpdaterWindowHandle {
  let shell: Shell | undefined;
  let isClosing = false;
  const pushState = () => {
    // Before the shell exists, or without `getState`, a push is dropped. The page asks for the
    // state itself once it listens.
    if (getState) shell?.windows[0]?.send('autoUpdate-pushState', getState());
  };
  const quit = () => {
    // `close` sets `isClosing` before its first wait, so a closed event during the shutdown
    // doesn't reach `exit`, neither after a caller's `close` nor a second time.
    if (!isClosing) void close().then(exit);
  };

  function handle(from: ShellWindow, channel: string, [argument]: unknown[]) {
    if (channel === 'window-place') from.placeByHand(argument as Partial<Area>);
    if (channel === 'autoUpdate-getState') {
      pushState();
      from.show();
    }
    if (channel === 'autoUpdate-download') {
      shell?.openExternal(getAddress('quillmarch', '/download'));
      quit();
    }
  }

  async function open() {
    shell = await createShell({
      pagesFolder: join(folders.app, 'dist/updater'),
      profileFolder: join(folders.userData, 'updater-browser'),
      browserFlags: [`--class=${ownWindowClass}`, '--disable-gpu'],
      startRecord: () => ({}),
      handle,
      log: (level, message) => log.write(level, 'main-process', message),
    });
    const window = await shell.openWindow({
      url: '/?windowId=updater',
      title: `${productName} Updater`,
      width: 400,
      height: 180,
      frame: false,
      resizable: false,
      maximizable: false,
      alwaysOnTop,
      backgroundColor: '#17242D',
    });
    window.onClosed(quit);
    return shell.hasDisplay;
  }

  const isOpen = open().catch(error => {
    log.info('The updater window could not be opened:', error);
    return false;
  });

  async function close() {
    isClosing = true;
    // Closing during the start waits until `shell` is set. `isOpen` can't reject here, since a
    // failure becomes false.
    await isOpen;
    await shell?.quit();
  }

  return { isOpen, pushState, close };
}
