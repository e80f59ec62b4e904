import { pathToFileURL } from 'node:url';
import type { InputState, Settings, SourceAction } from 'engine/protocol';
import { Allowance } from 'util/allowance';
import { pauseAfter } from 'util/time';
import { Bitmap } from '../compositor/bitmap';
import { PictureDelay } from '../pages/picture-delay';
import { WebPage, type WebPageOptions } from '../pages/web-page';
import type { EngineTime, SoundSink } from '../parts';
import { toText, toWhole } from '../setting-values';
import type { Use } from '../uses';
import type { PictureSource, SourceTools } from './source';

/** Each page costs a process, and an app can change its address hundreds of times a second. */
const pagesAtOnce = 4;
const msBetweenPages = 500;
/**
 * An alert that is under way when its page is hidden is followed to its end, with a picture a second: else
 * it would stand there again for a moment when the page is shown next. A still page costs nothing.
 */
const followedSeconds = 30;

/** A web page: a widget, an alert, an app. */
export class PageSource implements PictureSource {
  private options: WebPageOptions | null = null;
  private endsWhenHidden = false;
  private reloadsWhenActive = false;
  private leastMsBetween = 0;
  private use: Use = 'hidden';
  private page: WebPage | null = null;
  private bitmap: Bitmap | null = null;
  private sink: SoundSink | null = null;
  private timer: NodeJS.Timeout | null = null;
  private following: NodeJS.Timeout | undefined;
  /** When the first of the pages that didn't load has ended. */
  private awaySince: EngineTime | null = null;
  /** Each lets the browser make another picture. */
  private waiting: (() => void)[] = [];
  private lastPicture: EngineTime = 0;
  /** When the browser made the picture that no frame has shown yet. */
  private madeAt: EngineTime | null = null;
  private readonly delay = new PictureDelay();
  private readonly openings = new Allowance(pagesAtOnce, 1000 / msBetweenPages);

  constructor(
    private readonly tools: SourceTools,
    state: InputState,
  ) {
    this.update(state);
  }

  update({ settings }: InputState) {
    this.endsWhenHidden = settings.shutdown === true;
    this.reloadsWhenActive = settings.restart_when_active === true;
    this.leastMsBetween =
      settings.fps_custom === true ? 1000 / toWhole(settings.fps, 1, 60, 30) - 2 : 0;
    const options = readOptions(settings);
    if (JSON.stringify(options) === JSON.stringify(this.options)) return;
    this.options = options;
    this.awaySince = null;
    this.end();
    this.tools.setSize(options.width, options.height, options.recordsSound);
    this.setUse(this.use);
  }

  setUse(use: Use) {
    const before = this.use;
    this.use = use;
    if (use === 'hidden') {
      if (this.endsWhenHidden) this.end();
      else if (before !== 'hidden') this.followToEnd();
      return;
    }
    clearInterval(this.following);
    if (!this.page) this.open();
    else if (before === 'hidden') this.page.setWatched(true);
    if (use === 'active' && before !== 'active' && this.reloadsWhenActive) {
      // Viewers would see how it ended the last time.
      this.forgetPicture();
      this.page?.refresh();
    }
  }

  act(action: SourceAction) {
    if (action.action === 'refresh') {
      if (this.page) this.page.refresh();
      else if (this.use !== 'hidden') this.open();
    } else this.page?.input(action);
  }

  picture(time: EngineTime) {
    if (this.madeAt !== null) this.delay.add(time - this.madeAt);
    this.madeAt = null;
    if (this.waiting.length > 0 && time - this.lastPicture >= this.leastMsBetween) {
      this.lastPicture = time;
      this.takeMore();
    }
    return this.bitmap;
  }

  close() {
    this.options = null;
    this.end();
    this.sink?.close();
  }

  private followToEnd() {
    let seconds = 0;
    this.following = setInterval(() => {
      this.takeMore();
      if (++seconds < followedSeconds) return;
      clearInterval(this.following);
      this.page?.setWatched(false);
    }, 1000).unref();
  }

  private takeMore() {
    for (const goOn of this.waiting.splice(0)) goOn();
  }

  private forgetPicture() {
    this.bitmap?.release();
    this.bitmap = null;
  }

  private open() {
    const { options, tools } = this;
    if (!options?.address) return;
    if (this.openings.left < 1) return this.openLater(msBetweenPages);
    this.openings.spend();
    if (options.recordsSound) this.sink ??= tools.openSound();
    const page: WebPage = new WebPage(tools.browser, options, {
      onPicture: (png, time) => this.show(page, png, time),
      onSamples: (samples, time) => this.sink?.write(samples, time + this.delay.milliseconds),
      onSilence: reason =>
        tools.warn(`The sound of ${originOf(options.address)} is missing: ${reason}`),
      onEnd: reason => this.onEnd(reason),
    });
    this.page = page;
  }

  private async show(page: WebPage, png: string, time: EngineTime) {
    try {
      const { width, height, pixels, opaque } = await this.tools.drawing.decodeFrame(png);
      if (page !== this.page) return;
      this.bitmap ??= Bitmap.create(this.tools.compositor.memory, width, height);
      this.bitmap.write(pixels);
      this.bitmap.opaque = opaque;
      this.madeAt = time;
    } catch (error) {
      this.tools.warn(`A picture of its page can't be read: ${(error as Error).message}`);
    }
    // Pictures that no frame would show aren't even made.
    await new Promise<void>(resolve => this.waiting.push(resolve));
  }

  private onEnd(reason: string) {
    this.tools.warn(`${originOf(this.options?.address ?? '')} can't be shown: ${reason}`);
    const now = performance.now();
    if (this.page?.isLoaded) this.awaySince = null;
    this.awaySince ??= now;
    this.end();
    this.openLater(pauseAfter(now - this.awaySince));
  }

  private openLater(milliseconds: number) {
    if (this.timer) clearTimeout(this.timer);
    this.timer = setTimeout(() => this.setUse(this.use), milliseconds).unref();
  }

  private end() {
    if (this.timer) clearTimeout(this.timer);
    clearInterval(this.following);
    this.page?.close();
    this.page = null;
    this.takeMore();
    this.forgetPicture();
    this.sink?.flush(performance.now());
  }
}

/** For the log: the rest of an address may hold a token. */
function originOf(address: string): string {
  if (!URL.canParse(address)) return 'Its address';
  const { protocol, host } = new URL(address);
  return host ? `${protocol}//${host}` : protocol;
}

function readOptions(settings: Settings): WebPageOptions {
  return {
    address: readAddress(settings),
    width: toWhole(settings.width, 1, 8192, 800),
    height: toWhole(settings.height, 1, 8192, 600),
    css: toText(settings.css),
    recordsSound: settings.reroute_audio !== false,
  };
}

/** Only what a page can have: no orders to the browser itself. */
function readAddress(settings: Settings): string {
  if (settings.is_local_file === true) {
    const file = toText(settings.local_file);
    return file && pathToFileURL(file).href;
  }
  const url = toText(settings.url).trim();
  if (/^(https?|file|data):/i.test(url) || url === '') return url;
  return /^[a-z][a-z0-9+.-]*:(?!\d)/i.test(url) ? '' : `http://${url}`;
}
