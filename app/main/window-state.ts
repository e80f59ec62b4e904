import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { displayOf } from 'shell/client/desktop';
import type { Bounds, ScreenDisplay, ShellWindow, WindowState } from 'shell/types';
import { FileWrites } from 'util/file-writes';

/** The main window as it was last. The bounds are those of the window while it was not maximized. */
interface SavedWindow extends Partial<Pick<Bounds, 'x' | 'y'>> {
  width: number;
  height: number;
  isMaximized: boolean;
  /** Of the display that the window was on. */
  displayBounds?: Bounds;
}

const defaults: SavedWindow = { width: 1600, height: 1000, isMaximized: false };

/** A maximized window fills the display that its top left corner lies on. */
export const placeOf = ({ x, y, width, height, isMaximized, displayBounds }: SavedWindow) =>
  isMaximized && displayBounds
    ? { x: displayBounds.x, y: displayBounds.y, width, height }
    : { x, y, width, height };

/** Keeps the size and place of the main window over the runs. */
export class WindowStateKeeper {
  saved: SavedWindow;
  private readonly file: string;
  private readonly writes: FileWrites;
  private timer: NodeJS.Timeout | undefined;

  constructor(userDataFolder: string, report: (message: string) => void) {
    this.file = join(userDataFolder, 'window-state.json');
    this.writes = new FileWrites(report);
    this.saved = { ...defaults };
    try {
      Object.assign(this.saved, JSON.parse(readFileSync(this.file, 'utf8')));
    } catch {
      // The first run, or a damaged file: the defaults will do.
    }
  }

  manage(window: ShellWindow, displays: () => readonly ScreenDisplay[]) {
    window.onStateChanged(state => {
      if (!state.visible || state.minimized || state.fullScreen) return;
      this.saved = { ...this.saved, ...describe(state, displays()) };
      clearTimeout(this.timer);
      this.timer = setTimeout(() => this.save(), 500);
    });
  }

  flush() {
    clearTimeout(this.timer);
    this.save();
    return this.writes.flush();
  }

  private save() {
    this.writes.write(this.file, JSON.stringify(this.saved));
  }
}

function describe(state: WindowState, displays: readonly ScreenDisplay[]): Partial<SavedWindow> {
  const displayBounds = displayOf(state.bounds, displays)?.bounds;
  if (state.maximized) return { isMaximized: true, displayBounds };
  return { ...state.bounds, isMaximized: false, displayBounds };
}
