import type { Frame } from './frames';
import { PageChannel } from './page-channel';
import type { Bounds, ShellOptions, ShellWindow, WindowOptions, WindowState } from './types';

/**
 * Runs in each page. The browser lets only those pages ask before they close that the user has
 * touched, so this comes with a touch of its own. A reload is no closing.
 */
const askBeforeClosing = `(() => {
  let reloads = false;
  navigation.addEventListener('navigate', event => { reloads = event.navigationType === 'reload'; });
  addEventListener('beforeunload', event => { if (!reloads) event.preventDefault(); });
})()`;

export class BrowserWindow implements ShellWindow {
  destroyed = false;
  readonly channel: PageChannel;

  private mayClose: () => boolean = () => true;
  /** Set while the main process itself takes the page away. */
  private leaves = true;
  private lastCrash = 0;
  private readonly closedListeners = new Set<() => void>();
  private readonly stateListeners = new Set<(state: WindowState) => void>();
  private readonly releases: (() => void)[];

  constructor(
    readonly id: number,
    readonly address: string,
    readonly frame: Frame,
    readonly options: WindowOptions,
    { handle, log }: ShellOptions,
    /** For the page's own `alert` and `confirm`. */
    ask: (kind: string, text: string, window: BrowserWindow) => Promise<boolean>,
  ) {
    const { page, native } = frame;
    this.channel = new PageChannel({ handle: (name, args) => handle(this, name, args), log });
    native.onChange = () => {
      for (const listener of [...this.stateListeners]) listener(this.state);
    };
    this.releases = [
      page.on('Page.domContentEventFired', () => {
        this.leaves = false;
        page.evaluate(askBeforeClosing, true).catch(() => {});
      }),
      page.on('Page.javascriptDialogOpening', async ({ type, message }) => {
        const isCloseRequest = type === 'beforeunload' && !this.leaves;
        const accept = type === 'beforeunload' ? this.leaves : await ask(type, message, this);
        await page.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
        if (!isCloseRequest) return;
        // Until the page goes on, the browser would lose an order to show another.
        await page.evaluate('0').catch(() => {});
        this.close();
      }),
      page.browser.on('Target.targetDestroyed', ({ targetId }) => {
        if (targetId === page.targetId) this.destroy();
      }),
      page.on('Inspector.targetCrashed', () => {
        log('error', `The page ${address} crashed`);
        // One that crashes again at once would do so for ever.
        if (Date.now() - this.lastCrash > 10_000) this.reload();
        this.lastCrash = Date.now();
      }),
    ];
  }

  get state(): Readonly<WindowState> {
    return this.frame.native.state;
  }

  /** Gives the frame its look and place, and leads its page to the address. */
  async open(place: Bounds) {
    const { page, native } = this.frame;
    const { minWidth, minHeight, backgroundColor, alwaysOnTop, show, ...look } = this.options;
    const { frame = true, resizable = true, maximizable = true, skipTaskbar = false } = look;
    native.setLook({ frame, resizable, maximizable, skipTaskbar });
    native.setAlwaysOnTop(alwaysOnTop ?? false);
    native.setMinimumSize(minWidth ?? 0, minHeight ?? 0);
    native.setBounds(place);
    const color = backgroundColor ? colorOf(backgroundColor) : undefined;
    page.send('Emulation.setDefaultBackgroundColorOverride', { color }).catch(() => {});
    if (show) native.show();
    await page.send('Page.navigate', { url: this.address });
  }

  show() {
    this.frame.native.show();
  }

  hide() {
    this.frame.native.hide();
  }

  focus() {
    this.frame.native.focus();
  }

  minimize() {
    this.frame.native.setMinimized(true);
  }

  maximize() {
    this.frame.native.setMaximized(true);
  }

  restore() {
    if (this.state.minimized) this.frame.native.setMinimized(false);
    else this.frame.native.setMaximized(false);
  }

  setFullScreen(on: boolean) {
    this.frame.native.setFullScreen(on);
  }

  setAlwaysOnTop(on: boolean) {
    this.frame.native.setAlwaysOnTop(on);
  }

  setBounds(bounds: Partial<Bounds>) {
    this.frame.native.setBounds(bounds);
  }

  setMinimumSize(width: number, height: number) {
    this.frame.native.setMinimumSize(width, height);
  }

  reload() {
    this.leaves = true;
    this.frame.page.send('Page.reload').catch(() => {});
  }

  openDevTools() {
    const { browser, targetId } = this.frame.page;
    browser.send('Target.openDevTools', { targetId }).catch(() => {});
  }

  close() {
    if (!this.destroyed && this.mayClose()) this.destroy();
  }

  destroy() {
    if (this.destroyed) return;
    this.destroyed = true;
    this.channel.endPage();
    this.frame.native.onChange = () => {};
    for (const release of this.releases) release();
    for (const listener of [...this.closedListeners]) listener();
  }

  send(channel: string, ...args: unknown[]) {
    this.channel.send(channel, ...args);
  }

  onCloseRequest(mayClose: () => boolean) {
    this.mayClose = mayClose;
  }

  onClosed(listener: () => void) {
    this.closedListeners.add(listener);
    return () => this.closedListeners.delete(listener);
  }

  onStateChanged(listener: (state: WindowState) => void) {
    this.stateListeners.add(listener);
    return () => this.stateListeners.delete(listener);
  }
}

/** Of a color written as #RRGGBB. */
function colorOf(text: string) {
  const value = Number.parseInt(text.slice(1), 16);
  return { r: value >> 16, g: (value >> 8) & 255, b: value & 255, a: 1 };
}
