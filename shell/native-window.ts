import type { BrowserPage } from 'util/browser-pipe';
import type { Bounds, WindowState } from './types';

export interface WindowLook {
  frame: boolean;
  resizable: boolean;
  maximizable: boolean;
  skipTaskbar: boolean;
  /** #RRGGBB. Until the page has drawn itself, the window would be white. */
  background?: string;
  /** The `id` of a window that it stays above. */
  owner?: number;
  /** It is a part of its owner: right above that, without the keys. */
  isPart?: boolean;
}

/** What the system does with a window of the browser. Bounds are those of the page. */
export abstract class NativeWindow {
  /** Known to the X server by it; missing without a display. */
  readonly id?: number;
  state: WindowState;
  onChange = () => {};
  protected minimum = { width: 0, height: 0 };

  constructor(bounds: Bounds) {
    this.state = {
      bounds,
      visible: false,
      minimized: false,
      maximized: false,
      fullScreen: false,
      focused: false,
    };
  }

  abstract setLook(look: WindowLook): void;
  /** Quietly it leaves the keys to whoever has them. */
  abstract show(quietly?: boolean): void;
  abstract hide(): void;
  abstract focus(): void;
  /** Until the user comes to it. */
  abstract demandAttention(): void;
  abstract setMinimized(on: boolean): void;
  abstract setMaximized(on: boolean): void;
  abstract setFullScreen(on: boolean): void;
  abstract setAlwaysOnTop(on: boolean): void;
  abstract setBounds(bounds: Partial<Bounds>): void;

  setMinimumSize(width: number, height: number) {
    this.minimum = { width, height };
    const { bounds } = this.state;
    if (bounds.width < width || bounds.height < height) this.setBounds({});
  }

  /** When an edge is moved too far, the one across from it stays where it is. */
  protected withinLimits(bounds: Partial<Bounds>): Bounds {
    const current = this.state.bounds;
    const wanted = { ...current, ...bounds };
    const width = Math.max(wanted.width, this.minimum.width);
    const height = Math.max(wanted.height, this.minimum.height);
    const x = wanted.x === current.x ? wanted.x : wanted.x + wanted.width - width;
    const y = wanted.y === current.y ? wanted.y : wanted.y + wanted.height - height;
    return { x, y, width, height };
  }

  protected change(changes: Partial<WindowState>) {
    const before = JSON.stringify(this.state);
    this.state = { ...this.state, ...changes };
    if (JSON.stringify(this.state) !== before) this.onChange();
  }
}

/** Without a display the page gets its size, and the rest is only recorded. */
export class HeadlessWindow extends NativeWindow {
  constructor(
    private readonly page: BrowserPage,
    private readonly windowId: number,
  ) {
    super({ x: 0, y: 0, width: 0, height: 0 });
  }

  setLook() {}

  show(quietly = false) {
    this.change({ visible: true, focused: !quietly || this.state.focused });
  }

  hide() {
    this.change({ visible: false, focused: false });
  }

  focus() {
    this.change({ focused: this.state.visible });
  }

  demandAttention() {}

  setMinimized(minimized: boolean) {
    this.change({ minimized });
  }

  setMaximized(maximized: boolean) {
    this.change({ maximized });
  }

  setFullScreen(fullScreen: boolean) {
    this.change({ fullScreen });
  }

  setAlwaysOnTop() {}

  setBounds(bounds: Partial<Bounds>) {
    const { x, y, width, height } = this.withinLimits(bounds);
    this.change({ bounds: { x, y, width, height } });
    this.page.browser
      .send('Browser.setWindowBounds', {
        windowId: this.windowId,
        bounds: { left: x, top: y, width, height },
      })
      // The window is gone.
      .catch(() => {});
  }
}
