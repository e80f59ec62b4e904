import type { OpenWindow, WindowOrders } from 'shell/client/desktop';
import type { WindowOrder } from 'shell/client/window';
import type { Shell, ShellWindow, WindowOptions } from 'shell/types';
import type { Party } from './service-calls';

/** The address of the page that a window of ours shows; it tells the page its role. */
const addressOf = (windowId: string) => `/?windowId=${encodeURIComponent(windowId)}`;

/** Our windows by the `windowId` of their pages. The worker has a copy of all that is known of them. */
export class Windows {
  private readonly windows = new Map<string, ShellWindow>();
  private readonly opening = new Map<string, Promise<unknown>>();
  private readonly shell: Promise<Shell>;
  private opened: Shell | null = null;
  private isReporting = false;

  constructor(
    shell: Promise<Shell>,
    private readonly worker: Pick<Party, 'send'>,
    private readonly log: (...values: unknown[]) => void,
  ) {
    this.shell = shell.then(opened => {
      this.opened = opened;
      opened.onDisplaysChanged(() => this.report());
      return opened;
    });
    // Who opens the first window handles it.
    this.shell.catch(() => {});
  }

  get main() {
    return this.windows.get('main');
  }

  get child() {
    return this.windows.get('child');
  }

  find(windowId: string) {
    return this.windows.get(windowId);
  }

  /** Also of one that the worker has only just asked for. */
  async waitFor(windowId: string) {
    await this.opening.get(windowId)?.catch(() => {});
    return this.find(windowId);
  }

  async nativeHandleOf(windowId: string) {
    return (await this.waitFor(windowId))?.nativeHandle;
  }

  /** Of the program, whatever they show. */
  get all(): readonly ShellWindow[] {
    return this.opened?.windows ?? [];
  }

  async open(windowId: string, options: Omit<WindowOptions, 'url'>): Promise<ShellWindow> {
    const shell = await this.shell;
    const window = await shell.openWindow({ ...options, url: addressOf(windowId) });
    this.windows.set(windowId, window);
    window.onStateChanged(state => {
      this.report();
      window.send('window-state', state);
    });
    window.onPageEnded(() => this.worker.send('page-ended', windowId));
    window.onClosed(() => {
      this.windows.delete(windowId);
      this.worker.send('desktop-closed', windowId);
    });
    this.report();
    return window;
  }

  /** For the worker, which learns of a failure as of a window that has closed. */
  async openFor({ windowId, options, refusesClosing }: OpenWindow) {
    try {
      const opened = this.open(windowId, options);
      this.opening.set(windowId, opened);
      const window = await opened.finally(() => this.opening.delete(windowId));
      if (refusesClosing) window.onCloseRequest(() => false);
    } catch (error) {
      this.log(`The window ${windowId} could not be opened:`, error);
      this.worker.send('desktop-closed', windowId);
    }
  }

  order(windowId: string, order: keyof WindowOrders, args: unknown[]) {
    const window = this.windows.get(windowId);
    if (window) (window[order] as (...args: unknown[]) => void)(...args);
  }

  orderOwn(window: ShellWindow, order: WindowOrder) {
    switch (order) {
      case 'appear':
        return window.state.visible ? undefined : window.show();
      case 'toggle-maximize':
        return window.state.maximized ? window.restore() : window.maximize();
      default:
        return window[order]();
    }
  }

  /** Many changes come at once; the worker gets them together. */
  report() {
    if (this.isReporting) return;
    this.isReporting = true;
    setImmediate(() => {
      this.isReporting = false;
      const windows = [...this.windows].map(([windowId, window]) => ({
        windowId,
        ...window.state,
      }));
      this.worker.send('desktop-changed', { windows, displays: this.opened?.displays() ?? [] });
    });
  }
}
