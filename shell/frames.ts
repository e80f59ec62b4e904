import type { BrowserPage, BrowserPipe } from 'util/browser-pipe';
import type { Desktop } from './desktop';
import { HeadlessWindow, type NativeWindow } from './native-window';

/** A window of the browser with its one page. It shows one of our windows after another. */
export interface Frame {
  page: BrowserPage;
  native: NativeWindow;
  /** Settled when the page shows the address; it may still load. */
  load(address: string): Promise<unknown>;
}

/** Opens and closes the browser's windows. */
export class Frames {
  private readonly frames = new Set<Frame>();
  /** The browser ends with its last window, so that one is hidden and kept in place of closed. */
  private spare: Frame | null = null;
  /** One is opened after another: page and window must find each other. */
  private opening: Promise<unknown>;

  constructor(
    private readonly browser: BrowserPipe,
    private readonly desktop: Desktop | null,
    /** Leads the page that the browser starts with on to its address. */
    leadFirstPage: (address: string) => void,
  ) {
    browser.on('Target.targetDestroyed', ({ targetId }) => {
      for (const frame of this.frames) {
        if (frame.page.targetId === targetId) this.frames.delete(frame);
      }
    });
    const openFirst = async () => {
      const frame = await this.next(() =>
        browser.send('Target.setDiscoverTargets', { discover: true }),
      );
      const { load } = frame;
      frame.load = address => {
        frame.load = load;
        const isThere = nextPage(frame.page);
        leadFirstPage(address);
        return isThere;
      };
      this.spare = frame;
    };
    this.opening = openFirst();
  }

  /** Resolves when the browser stands. */
  get ready() {
    return this.opening;
  }

  /** The opener is asked for when it is its turn: a page that waits for an answer opens nothing. */
  open(opener: () => BrowserPage): Promise<Frame> {
    const frame = this.opening.then(() => {
      const { spare } = this;
      this.spare = null;
      if (spare) return spare;
      return this.next(() =>
        opener().evaluate(`void open('about:blank', '_blank', 'popup,noopener')`, true),
      );
    });
    this.opening = frame.catch(() => {});
    return frame;
  }

  close(frame: Frame) {
    const { page, native } = frame;
    if (!this.frames.has(frame)) return;
    const stopAgreeing = page.on('Page.javascriptDialogOpening', () =>
      page.send('Page.handleJavaScriptDialog', { accept: true }).catch(() => {}),
    );
    native.hide();
    if (this.frames.size > 1) {
      this.frames.delete(frame);
      this.browser.send('Target.closeTarget', { targetId: page.targetId }).catch(() => {});
      return;
    }
    native.setMaximized(false);
    native.setFullScreen(false);
    const empty = async () => {
      // Until it is there an order to show another page would be lost.
      const isThere = nextPage(page);
      await frame.load('about:blank');
      await isThere;
      stopAgreeing();
      this.spare = frame;
    };
    // It can only fail when the browser has ended.
    this.opening = this.opening.then(empty).catch(() => {});
  }

  private async next(order: () => Promise<unknown>): Promise<Frame> {
    const { browser, desktop } = this;
    const known = new Set([...this.frames].map(frame => frame.page.targetId));
    const target = new Promise<string>(resolve => {
      const stop = browser.on('Target.targetCreated', ({ targetInfo: { type, targetId } }) => {
        if (type !== 'page' || known.has(targetId)) return;
        stop();
        resolve(targetId);
      });
    });
    const desktopWindow = desktop?.claimWindow(browser.process.pid!);
    // A page that is just going elsewhere loses the first order.
    await order().catch(order);
    const targetId = await target;
    const page = await browser.attach(targetId);
    await page.send('Page.enable');
    const native = desktopWindow
      ? await desktopWindow
      : new HeadlessWindow(
          page,
          (await browser.send('Browser.getWindowForTarget', { targetId })).windowId,
        );
    const load = (url: string) => page.send('Page.navigate', { url });
    const frame = { page, native, load };
    this.frames.add(frame);
    return frame;
  }
}

function nextPage(page: BrowserPage): Promise<unknown> {
  const isThere = new Promise<void>(resolve => {
    const stop = page.on('Page.frameNavigated', ({ frame: { parentId } }) => {
      if (parentId) return;
      stop();
      resolve();
    });
  });
  return Promise.race([isThere, page.browser.ended]);
}
