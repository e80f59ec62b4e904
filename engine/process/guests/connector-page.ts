/*
 * Keeps one browser page for the connector, loads the script into it and runs the calls there in
 * turn. Opening starts in the constructor, and calls wait for it. A page that hangs, crashes or
 * closes by itself is closed together with its track server and reported once.
 */
import { readFile } from 'node:fs/promises';
import type { BrowserPage } from 'util/browser-pipe';
import { Mutex } from 'util/mutex';
import { startPatience } from 'util/patience';
import { within } from 'util/time';
import type { PageBrowser } from '../pages/page-browser';
import { TrackServer } from './track-server';

/** The browser gets the processors last, and may have to start first. */
const longestStartMs = 60_000;
/** No function waits for the network. */
const longestCallMs = 20_000;

/** The page in which the connector runs, from its first call until it is closed or lost. */
export class ConnectorPage {
  readonly tracks: TrackServer;
  private readonly opened: Promise<BrowserPage>;
  private readonly calls = new Mutex();
  private isClosed = false;

  constructor(
    browser: PageBrowser,
    secret: string,
    script: URL,
    /** It has crashed or hangs, and is closed. */
    private readonly onLost: (reason: string) => void,
  ) {
    this.tracks = new TrackServer(secret);
    this.opened = this.open(browser, script);
    this.opened.catch(() => {});
  }

  /** One after the other. */
  call(name: string, argument: string, path = ''): Promise<string> {
    return this.calls.do(async () => {
      const page = await within(longestStartMs, this.opened);
      // Patience begins when the page is open, so a slow start is not taken for a hung call.
      const hung = startPatience(longestCallMs, () => this.lose(`${name} has not ended`));
      try {
        return await page.evaluate<string>(
          `callFunction(...${JSON.stringify([name, argument, path])})`,
        );
      } finally {
        hung.end();
      }
    });
  }

  close() {
    // Set first, so that the end of the page, which also leads to `lose`, is not reported as a
    // loss.
    this.isClosed = true;
    this.tracks.close();
    this.opened.then(page => page.close()).catch(() => {});
  }

  private async open(browser: PageBrowser, script: URL) {
    const page = await browser.openPage();
    try {
      // `close` may have run while the page was being opened.
      if (this.isClosed) throw new Error('The connector was closed');
      const [url, source] = await Promise.all([this.tracks.listen(), readFile(script, 'utf8')]);
      // Listening starts before the navigation, or the event could be missed.
      const loaded = new Promise(resolve => page.on('Page.loadEventFired', resolve));
      await Promise.all([page.send('Page.enable'), page.send('Inspector.enable')]);
      await page.send('Page.navigate', { url });
      await Promise.race([loaded, page.closed]);
      await page.evaluate(`${source}\n;undefined`);
    } catch (error) {
      page.close();
      this.tracks.close();
      throw error;
    }
    // Only a page that has opened reports a loss; an earlier failure reaches the callers through
    // `opened`.
    page.closed.then(how => this.lose(how));
    page.on('Inspector.targetCrashed', () => this.lose('The page has crashed'));
    return page;
  }

  private lose(reason: string) {
    if (this.isClosed) return;
    this.close();
    this.onLost(reason);
  }
}
