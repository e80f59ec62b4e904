/*
 * Runs one web page in a frame of its own and turns what the browser reports into events for its
 * owner. The constructor is private, so a page comes from `open`, which sets up the guard and the
 * wanted extras before the caller can load anything. Top navigations are put to `mayLoad`, which
 * lets the owner's loads pass and asks `isRefused` about the rest. `Placement` ties the page to a
 * host window, while `showAlone` gives it a window of its own.
 */
import { setBackground } from '../background';
import type { Frame } from '../frames';
import type { Bounds, ShellWindow } from '../types';
import type { BrowserWindow } from '../window';
import { type GuardListener, guard, isWebAddress } from './guard';
import { GuestBridge } from './guest-bridge';
import { Placement } from './placement';
import { ScriptFilter } from './script-filter';
import type { EmbeddedPageOptions, EmitEvent, ShellEmbeddedPage } from './types';

const questionMilliseconds = 100;

/** Where a window of its own with this size goes. */
type PlaceAlone = (size: Pick<Bounds, 'width' | 'height'>) => Bounds;

export class EmbeddedPage implements ShellEmbeddedPage {
  guestBridge?: GuestBridge;

  private readonly placement: Placement;
  /** Of the document of the web that it shows; empty while there is none. */
  private address = '';
  /** It has shown a document of the web. No step back leads to the empty page before that. */
  private hasBegun = false;
  /**
   * A count and not a flag, since loads can overlap: with two under way, the end of the first
   * leaves 1, and the second still passes `mayLoad`.
   */
  private ownLoads = 0;
  private isRefused: (host: string) => boolean = () => false;
  private zoomFactor = 1;
  private isAltHeld = false;
  /**
   * Isn't reset. From then on Alt+F4 ends the page itself.
   */
  private isAlone = false;
  private isDestroyed = false;

  private constructor(
    readonly frame: Frame,
    private readonly emit: EmitEvent,
    private readonly placeAlone: PlaceAlone,
  ) {
    const { page, native } = frame;
    this.placement = new Placement(native);
    // The emulated screen is derived from the size of the window, so it has to follow it. At
    // factor 1 there is no override to renew.
    native.onChange = () => this.zoomFactor !== 1 && this.zoom();

    // `url` comes without its fragment. The event gets it back, but `address` stays bare, because
    // `mayLoad` compares it with request addresses, which have none.
    page.on('Page.frameNavigated', ({ frame: { parentId, url, urlFragment, unreachableUrl } }) => {
      if (parentId) return;
      this.address = isWebAddress(url) ? url : '';
      if (this.address) emit('navigated', url + (urlFragment ?? ''));
      else if (unreachableUrl) emit('failed', `${new URL(unreachableUrl).host} gave no page`);
    });
    page.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId !== page.targetId || !this.address) return;
      [this.address] = url.split('#');
      emit('navigated-in-page', url);
    });
    page.on('Page.domContentEventFired', () => {
      if (!this.address) return;
      // Once only: a reset at a later document would take away the steps back to earlier ones.
      if (!this.hasBegun) page.send('Page.resetNavigationHistory').catch(() => {});
      this.hasBegun = true;
      emit('document-ready');
    });
    page.on('Page.loadEventFired', () => this.address && emit('loaded'));
    page.on('Inspector.targetCrashed', () => emit('failed', 'The page has crashed'));
    void page.closed.then(() => this.destroy());
  }

  static async open(
    frame: Frame,
    options: EmbeddedPageOptions,
    emit: EmitEvent,
    placeAlone: PlaceAlone,
  ): Promise<EmbeddedPage> {
    const embedded = new EmbeddedPage(frame, emit, placeAlone);
    const listener: GuardListener = {
      // The id of the top frame is that of the target. Frames inside the page aren't put to the
      // owner's rules.
      mayLoad: (address, frameId) => frameId !== frame.page.targetId || embedded.mayLoad(address),
      onWindowRequested: address => emit('window-requested', address),
      onBrowserKey: stroke => emit('browser-key', stroke),
      onAltHeld: isHeld => {
        embedded.isAltHeld = isHeld;
      },
      mayUnload: () => embedded.mayUnload(),
      onEvent: (name, bytes) => embedded.guestBridge?.countEvent(name, bytes),
      onOtherScheme: address => {
        if (address.startsWith(`${options.watchedScheme}:`)) emit('scheme-requested', address);
      },
    };
    // Has to come before `guard`, which looks for `mayRun` when it chooses the requests to pause.
    if (options.scriptRules) {
      const filter = new ScriptFilter(options.scriptRules);
      listener.onFrameShown = (...frame) => filter.noteFrame(...frame);
      listener.mayRun = (address, frameId) => {
        if (filter.allows(address, frameId)) return true;
        emit('script-cancelled', address);
        return false;
      };
    }
    await guard(frame.page, listener, options.isMuted);
    if (options.watchedRequests) await embedded.watchRequests(options.watchedRequests);
    if (options.backgroundColor) setBackground(frame.page, options.backgroundColor);
    if (options.enableGuestApi) {
      embedded.guestBridge = new GuestBridge(frame.page, () => {
        // Comes before `destroy`, so that the owner hears the reason ahead of `destroyed`.
        emit('failed', 'The page has made too many calls');
        embedded.destroy();
      });
    }
    return embedded;
  }

  get nativeHandle() {
    return this.frame.native.id;
  }

  attach(host: ShellWindow) {
    if (!this.isDestroyed) this.placement.attach(host as BrowserWindow);
  }

  detach(host: ShellWindow) {
    this.placement.detach(host as BrowserWindow);
  }

  setBounds(bounds: Bounds) {
    this.placement.setBounds(bounds);
  }

  placeOverlay(window: ShellWindow, bounds: Bounds) {
    if (!this.isDestroyed) this.placement.placeOverlay(window as BrowserWindow, bounds);
  }

  showAlone(size: Pick<Bounds, 'width' | 'height'>) {
    if (this.isDestroyed) return;
    const { native } = this.frame;
    this.isAlone = true;
    native.setLook({ frame: true, resizable: true, maximizable: true, skipTaskbar: false });
    native.setBounds(this.placeAlone(size));
    native.show();
  }

  async load(address: string) {
    if (!isWebAddress(address)) throw new Error('ERR_DISALLOWED_URL_SCHEME');
    this.ownLoads++;
    try {
      // A registered script reaches only documents made after it, so a load that didn't wait could
      // show a page without its API.
      if (this.guestBridge) await this.guestBridge.ready;
      const { errorText } = await this.frame.page.send('Page.navigate', { url: address });
      // A failed navigation still resolves, with the failure in `errorText`. `net::ERR_FAILED` is
      // thrown as `ERR_FAILED`.
      if (errorText) throw new Error(errorText.replace('net::', ''));
    } finally {
      this.ownLoads--;
    }
  }

  runScript(script: string) {
    return this.frame.page.evaluate(script, true);
  }

  setZoomFactor(factor: number) {
    this.zoomFactor = factor;
    // Also needed on the way back to 1, where `onChange` does nothing and the old override would
    // stay.
    this.zoom();
  }

  refuseNavigations(hosts?: string[] | null) {
    // Null or no list refuses every host, an empty list none. Names are compared whole, so a
    // listed host doesn't cover its subdomains.
    this.isRefused = host => hosts?.includes(host) ?? true;
  }

  openDevTools() {
    this.frame.page.openDevTools();
  }

  destroy() {
    if (this.isDestroyed) return;
    // Set first, because closing the page leads back here through `page.closed`.
    this.isDestroyed = true;
    this.placement.release();
    this.frame.page.close();
    this.emit('destroyed');
  }

  private async watchRequests(beginning: string) {
    const { page } = this.frame;
    page.on('Network.responseReceived', ({ type, response: { url } }) => {
      // A preflight has the address of the request that it precedes, which would otherwise be told
      // twice.
      if (type !== 'Preflight' && url.startsWith(beginning)) this.emit('request-answered', url);
    });
    // Nobody asks for the bodies, which the browser would keep.
    await page.send('Network.enable', { maxTotalBufferSize: 1, maxResourceBufferSize: 1 });
  }

  /** A page may always load itself again. */
  private mayLoad(address: string) {
    if (this.ownLoads > 0 || address === this.address) return true;
    // The guard asks only about web addresses, so this one parses and has a host.
    if (!this.isRefused(new URL(address).hostname)) return true;
    this.emit('navigation-refused', address);
    return false;
  }

  /** Alt+F4 is meant for the host, which gets the keys for the next one. */
  private mayUnload() {
    // True lets the document go. An objection that the page raises by itself, with no Alt held, is
    // thus overruled.
    if (this.isAlone || !this.isAltHeld || this.ownLoads > 0 || this.isDestroyed) return true;
    // Not before the browser has brought the window to the front for its question.
    const focusHost = () => this.placement.focusHost();
    // No script runs while the question is open, so the reply shows that the guard has answered
    // it. If the evaluation fails, the focus moves at once.
    this.frame.page
      .evaluate('0')
      .then(() => setTimeout(focusHost, questionMilliseconds), focusHost);
    return false;
  }

  /** The protocol has no zoom: the page gets a smaller screen, whose picture is enlarged. */
  private zoom() {
    const { page, native } = this.frame;
    const { width, height } = native.state.bounds;
    const scale = this.zoomFactor;
    // At 1.5 a window of 1200 by 800 gives a screen of 800 by 534. Rounding up makes the enlarged
    // picture 801 high, where 533 would leave a strip uncovered.
    const zoomed =
      scale === 1
        ? page.send('Emulation.clearDeviceMetricsOverride')
        : page.send('Emulation.setDeviceMetricsOverride', {
            width: Math.ceil(width / scale),
            height: Math.ceil(height / scale),
            scale,
            deviceScaleFactor: 0,
            mobile: false,
            dontSetVisibleSize: true,
          });
    // The page is gone.
    zoomed.catch(() => {});
  }
}
