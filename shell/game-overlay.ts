import { appendFile } from 'node:fs/promises';
import { reply, type XServer } from 'util/desktop/x-server';
import type { Shape, XEvent } from 'x11';

interface OverlayWindow {
  /** The browser's window. */
  page: number;
  /** Ours, around it. */
  frame: number;
  isVisible: boolean;
}

/**
 * Lays windows of the browser over everything. Each lies in a window that the window manager doesn't
 * see, and through which every click falls. They end with our connection to the display.
 */
export class GameOverlay {
  /** By the number of the frame. */
  private readonly windows = new Map<number, OverlayWindow>();
  /** While it runs. */
  private shape: Shape | null = null;
  private isShown = false;
  private logPath = '';

  constructor(
    private readonly server: XServer,
    /** Keeps windows out of sight. */
    private readonly holder: number,
    /** Pixels of the screen for one of a page. */
    private readonly scale: number,
  ) {
    // What an event is about can be gone by the time that we ask for it.
    server.onEvent(event => this.receive(event).catch(() => {}));
  }

  /** With a path, it notes there what it does. */
  async start(logPath: string) {
    this.logPath = logPath;
    this.shape = await this.server.extension('shape');
    this.note('started');
  }

  getStatus() {
    return this.shape ? 'runing' : 'stopped';
  }

  /** Takes a window that has never been shown. Gives its id, or -1. */
  addHWND(page: number | undefined): number {
    const { shape, server } = this;
    this.note(`adding window ${page}`);
    if (!shape || page === undefined) return -1;
    const frame = server.client.AllocID();
    const look = { overrideRedirect: true };
    server.client.CreateWindow(frame, server.root, 0, 0, 1, 1, 0, 0, 0, 0, look);
    // It also holds for the windows inside.
    shape.Rectangles(shape.Op.Set, shape.Kind.Input, frame, 0, 0, []);
    this.windows.set(frame, { page, frame, isVisible: false });
    return frame;
  }

  setPosition(id: number, ...place: [x: number, y: number, width: number, height: number]) {
    const window = this.windows.get(id);
    if (!window) return;
    const [x, y, width, height] = place.map(value => Math.round(value * this.scale));
    this.server.client.ConfigureWindow(window.frame, { x, y, width, height });
    this.server.client.ConfigureWindow(window.page, { width, height });
  }

  /** From 0 to 255. Only a compositing manager acts on it. */
  setTransparency(id: number, value: number) {
    if (!this.windows.has(id)) return;
    const opacity = Math.round((value / 255) * 0xffffffff);
    this.server.writeNumbers(id, '_NET_WM_WINDOW_OPACITY', 'CARDINAL', [opacity]);
  }

  setVisibility(id: number, isVisible: boolean) {
    const window = this.windows.get(id);
    if (!window) return;
    window.isVisible = isVisible;
    this.update(window);
  }

  show() {
    this.isShown = true;
    for (const window of this.windows.values()) this.update(window);
  }

  hide() {
    this.isShown = false;
    for (const window of this.windows.values()) this.update(window);
  }

  /** The browser's windows are left to their owners. */
  stop() {
    for (const window of this.windows.values()) {
      this.server.client.ReparentWindow(window.page, this.holder, 0, 0);
      this.remove(window);
    }
    this.isShown = false;
    this.shape = null;
    this.note('stopped');
  }

  private update({ page, frame, isVisible }: OverlayWindow) {
    const { client } = this.server;
    if (!this.isShown || !isVisible) return client.UnmapWindow(frame);
    // Not earlier: the window manager may have had a new window in its hands for a moment.
    client.ReparentWindow(page, frame, 0, 0);
    client.MapWindow(page);
    client.MapWindow(frame);
    client.RaiseWindow(frame);
  }

  private remove({ frame }: OverlayWindow) {
    this.windows.delete(frame);
    this.server.client.DestroyWindow(frame);
  }

  private async receive({ name, wid, wid1 }: XEvent) {
    if (name === 'DestroyNotify') {
      for (const window of this.windows.values()) if (window.page === wid) this.remove(window);
    }
    if (!this.isShown || (name !== 'ConfigureNotify' && name !== 'MapNotify')) return;
    const { client } = this.server;
    const other = await reply<{ overrideRedirect: number }>(done =>
      client.GetWindowAttributes(wid1 ?? wid, done),
    );
    // Another overlay and this one would take turns for ever; menus and screen lockers stay above.
    if (other.overrideRedirect) return;
    for (const frame of this.windows.keys()) client.RaiseWindow(frame);
  }

  private note(line: string) {
    if (!this.logPath) return;
    appendFile(this.logPath, `${new Date().toISOString()} ${line}\n`).catch(() => {});
  }
}
