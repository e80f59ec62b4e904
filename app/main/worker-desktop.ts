import type { DesktopReport, OpenWindow, WindowOrders } from 'shell/client/desktop';
import type { Shell, ShellWindow } from 'shell/types';

const orders: Record<keyof WindowOrders, true> = {
  show: true,
  hide: true,
  focus: true,
  minimize: true,
  maximize: true,
  restore: true,
  setFullScreen: true,
  setAlwaysOnTop: true,
  setBounds: true,
  setMinimumSize: true,
  reload: true,
  openDevTools: true,
  close: true,
  destroy: true,
};

/** Tells the worker of every window and display, opens its windows and carries out its orders. */
export class WorkerDesktop {
  private readonly windows = new Map<string, ShellWindow>();
  /** Orders for windows that do not exist yet. */
  private readonly opening = new Map<string, (() => void)[]>();
  private scheduled = false;

  constructor(
    private readonly shell: Pick<Shell, 'openWindow' | 'displays' | 'onDisplaysChanged'>,
    private readonly worker: { send(channel: string, ...args: unknown[]): void },
  ) {
    shell.onDisplaysChanged(() => this.schedule());
    this.schedule();
  }

  add(windowId: string, window: ShellWindow) {
    this.windows.set(windowId, window);
    window.onStateChanged(() => this.schedule());
    window.onClosed(() => {
      if (this.windows.get(windowId) !== window) return;
      this.windows.delete(windowId);
      this.worker.send('desktop-closed', windowId);
    });
    this.schedule();
  }

  /** For "desktop-open". */
  async open({ windowId, options, refusesClosing }: OpenWindow) {
    const waiting: (() => void)[] = [];
    this.opening.set(windowId, waiting);
    try {
      const window = await this.shell.openWindow(options);
      if (refusesClosing) window.onCloseRequest(() => false);
      this.add(windowId, window);
    } catch (error) {
      this.worker.send('desktop-closed', windowId);
      throw error;
    } finally {
      this.opening.delete(windowId);
    }
    for (const order of waiting) order();
  }

  /** For "desktop-order". A window that has closed meanwhile needs no order. */
  order(windowId: string, order: keyof WindowOrders, args: never[]) {
    if (!Object.hasOwn(orders, order)) throw new Error(`No order for windows: ${order}`);
    const run = () => {
      const window = this.windows.get(windowId);
      (window?.[order] as ((...args: never[]) => void) | undefined)?.apply(window, args);
    };
    const waiting = this.opening.get(windowId);
    if (waiting) waiting.push(run);
    else run();
  }

  /** A window that is dragged changes many times; the worker hears of it once a turn. */
  private schedule() {
    if (this.scheduled) return;
    this.scheduled = true;
    setImmediate(() => {
      this.scheduled = false;
      const report: DesktopReport = {
        windows: [...this.windows].map(([windowId, { state }]) => ({ ...state, windowId })),
        displays: [...this.shell.displays()],
      };
      this.worker.send('desktop-changed', report);
    });
  }
}
