import type { BrowserPage, BrowserPipe } from 'util/browser-pipe';
import type { Desktop } from './desktop';
import { HeadlessWindow, type NativeWindow } from './native-window';

/** A window of the browser with its one page. It shows one of our windows after another. */
export interface Frame {
  page: BrowserPage;
  native: NativeWindow;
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
    /** Address that the browser starts with. */
    firstPage: string,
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
      await stands(frame.page, firstPage);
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
      await page.send('Page.navigate', { url: 'about:blank' });
      await stands(page, 'about:blank');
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
    const frame = { page, native };
    this.frames.add(frame);
    return frame;
  }
}

/** Until then an order to show another page would be lost. */
async function stands(page: BrowserPage, address: string) {
  let stop = () => {};
  const isThere = new Promise<void>(resolve => {
    stop = page.on('Page.frameNavigated', ({ frame }) => {
      if (frame.url === address) resolve();
    });
  });
  const { frameTree } = await page.send('Page.getFrameTree');
  if (frameTree.frame.url !== address) await Promise.race([isThere, page.browser.ended]);
  stop();
}
