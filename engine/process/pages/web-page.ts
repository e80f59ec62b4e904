import type { SourceAction } from 'engine/protocol';
import type { BrowserPage } from 'util/browser-pipe';
import { sleep } from 'util/time';
import type { PageBrowser } from './page-browser';
import { sendInput } from './page-input';

export interface WebPageOptions {
  address: string;
  width: number;
  height: number;
  css: string;
  /** Its sound comes to us and isn't played by the browser. */
  recordsSound: boolean;
}

export interface WebPageEvents {
  /** A PNG. The next one comes once the returned promise is settled. */
  onPicture(png: Buffer): Promise<void>;
  onSamples(samples: Float32Array): void;
  /** The page is seen, but its sound can't be had. */
  onSilence(reason: string): void;
  onEnd(reason: string): void;
}

/**
 * The browser sends a picture when the page changes, but loses some: the first one of a new document,
 * and those that come while earlier ones wait. So it is asked for one more when all has been quiet.
 */
const quietMs = 250;

const mostTries = 4;
const againAfterMs = 1500;

/** One page in the headless browser, seen through pictures of it. */
export class WebPage {
  private page: BrowserPage | null = null;
  private stopRecording: (() => void) | null = null;
  private isClosed = false;
  private isWatched = true;
  private isLastPicture = false;
  private quietTimer: NodeJS.Timeout | null = null;

  constructor(
    private readonly browser: PageBrowser,
    private readonly options: WebPageOptions,
    private readonly events: WebPageEvents,
  ) {
    this.open().catch(error => this.end(error.message));
  }

  refresh() {
    this.page?.send('Page.reload', { ignoreCache: true }).catch(() => {});
  }

  /** While nobody looks, the page runs on but no pictures are made. */
  setWatched(isWatched: boolean) {
    this.isWatched = isWatched;
    if (this.quietTimer) clearTimeout(this.quietTimer);
    const { page } = this;
    page?.send('Page.stopScreencast').catch(() => {});
    if (isWatched) page?.send('Page.startScreencast', { format: 'png' }).catch(() => {});
  }

  input(action: SourceAction) {
    if (this.page) sendInput(this.page, action).catch(() => {});
  }

  close() {
    this.isClosed = true;
    this.stopRecording?.();
    if (this.quietTimer) clearTimeout(this.quietTimer);
    const { page } = this;
    page?.browser.send('Target.closeTarget', { targetId: page.targetId }).catch(() => {});
  }

  private async open() {
    const { address, width, height, css } = this.options;
    const page = await this.browser.openPage(width, height);
    this.page = page;
    if (this.isClosed) {
      this.close();
      return;
    }
    page.closed.then(how => this.end(how));
    page.on('Page.loadEventFired', () => this.askWhenQuiet());
    page.on('Page.screencastFrame', ({ data, sessionId }) => {
      if (this.isLastPicture) this.isLastPicture = false;
      else this.askWhenQuiet();
      this.events.onPicture(Buffer.from(data, 'base64')).finally(() => {
        page.send('Page.screencastFrameAck', { sessionId }).catch(() => {});
      });
    });
    // Nobody could answer a question of the page.
    page.on('Page.javascriptDialogOpening', () => {
      page.send('Page.handleJavaScriptDialog', { accept: true }).catch(() => {});
    });
    page.on('Inspector.targetCrashed', () => this.end('The page has crashed'));
    const style = `addEventListener('DOMContentLoaded', () => {
      const style = document.createElement('style');
      style.textContent = ${JSON.stringify(css)};
      document.head.append(style);
    })`;
    await Promise.all([
      page.send('Page.enable'),
      page.send('Inspector.enable'),
      this.setSize(page),
      page.send('Emulation.setDefaultBackgroundColorOverride', {
        color: { r: 0, g: 0, b: 0, a: 0 },
      }),
      page.send('Page.setBypassCSP', { enabled: true }),
      // Otherwise the browser takes a new page for hidden while another one is recorded.
      page.send('Emulation.setFocusEmulationEnabled', { enabled: true }),
      css && page.send('Page.addScriptToEvaluateOnNewDocument', { source: style }),
    ]);
    this.setWatched(this.isWatched);
    const { errorText } = await page.send('Page.navigate', { url: address });
    if (errorText) throw new Error(errorText);
    if (this.options.recordsSound) await this.record(page);
  }

  private askWhenQuiet() {
    if (this.quietTimer) clearTimeout(this.quietTimer);
    if (!this.isWatched || this.isClosed) return;
    this.quietTimer = setTimeout(() => {
      this.isLastPicture = true;
      this.setWatched(true);
    }, quietMs).unref();
  }

  /** A page that is still on its way to another address can't be recorded yet. */
  private async record(page: BrowserPage) {
    for (let tries = 1; !this.isClosed; tries++) {
      try {
        const { sounds } = await this.browser.get();
        const stop = await sounds.record(page, samples => this.events.onSamples(samples));
        if (this.isClosed) stop();
        else this.stopRecording = stop;
        break;
      } catch (error) {
        if (tries === mostTries) {
          this.events.onSilence((error as Error).message);
          break;
        }
        await sleep(againAfterMs);
      }
    }
    // Recording gives the page the size of a window.
    if (!this.isClosed) await this.setSize(page);
  }

  private async setSize(page: BrowserPage) {
    const { width, height } = this.options;
    const size = { width, height, deviceScaleFactor: 1, mobile: false };
    await page.send('Emulation.setDeviceMetricsOverride', size);
  }

  private end(reason: string) {
    if (this.isClosed) return;
    this.close();
    this.events.onEnd(reason);
  }
}
