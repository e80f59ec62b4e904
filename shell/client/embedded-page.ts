import type {
  EmbeddedPageEvents,
  EmbeddedPageOptions,
  EmbeddedPageOrders,
} from '../embedded/types';
import type { Bounds } from '../types';
import { getIpc } from './ipc';

export type { EmbeddedPageOptions };

/** A newer load has taken the place of this one, or the page was destroyed: no failure to the user. */
export const isAbortedLoad = (error: unknown) =>
  error instanceof Error && error.message === 'ERR_ABORTED';

const inWholePixels = ({ x, y, width, height }: Bounds): Bounds => ({
  x: Math.round(x),
  y: Math.round(y),
  width: Math.round(width),
  height: Math.round(height),
});

/**
 * A page of the web inside one of our windows, for pages and the worker alike. It takes orders at
 * once, and ends with whoever made it. Its window hides it under dialogs and popups.
 */
export class EmbeddedPage implements EmbeddedPageOrders {
  /** Of the document that it shows; empty before the first. */
  address = '';
  isDestroyed = false;
  readonly id: string = crypto.randomUUID();

  private readonly releases = new Set<() => void>();

  constructor(options: EmbeddedPageOptions = {}) {
    for (const name of ['navigated', 'navigated-in-page'] as const) {
      this.on(name, address => {
        this.address = address;
      });
    }
    this.on('destroyed', () => {
      this.isDestroyed = true;
      for (const release of this.releases) release();
    });
    getIpc().send('embedded-open', this.id, options);
  }

  /** Returns what ends it. */
  on<Name extends keyof EmbeddedPageEvents>(
    name: Name,
    listener: (...args: EmbeddedPageEvents[Name]) => void,
  ): () => void {
    const release = getIpc().on(`embedded-${name} ${this.id}`, listener as () => void);
    this.releases.add(release);
    return release;
  }

  /** Moves it into a window without loading it again. Detached there, it returns to the one before. */
  attach(windowId: string) {
    getIpc().send('embedded-host', this.id, 'attach', windowId);
  }

  detach(windowId: string) {
    getIpc().send('embedded-host', this.id, 'detach', windowId);
  }

  async load(address: string) {
    try {
      await getIpc().invoke('embedded-order', this.id, 'load', [address]);
    } catch (error) {
      if (!this.isDestroyed) throw error;
    }
    if (this.isDestroyed) throw new Error('ERR_ABORTED');
  }

  runScript(script: string) {
    return getIpc().invoke('embedded-order', this.id, 'runScript', [script]);
  }

  setBounds(bounds: Bounds) {
    this.order('setBounds', inWholePixels(bounds));
  }

  showAlone(size: { width: number; height: number }) {
    this.order('showAlone', size);
  }

  setZoomFactor(factor: number) {
    this.order('setZoomFactor', factor);
  }

  refuseNavigations(hosts?: string[]) {
    this.order('refuseNavigations', hosts);
  }

  openDevTools() {
    this.order('openDevTools');
  }

  destroy() {
    this.order('destroy');
    this.isDestroyed = true;
  }

  private order<Order extends keyof EmbeddedPageOrders>(
    order: Order,
    ...args: Parameters<EmbeddedPageOrders[Order]>
  ) {
    if (!this.isDestroyed) getIpc().send('embedded-order', this.id, order, args);
  }
}

/** Of the default partition without a name. "everything" is also its cache and stored files. */
export const clearPartition = (partition: string | undefined, what: 'cookies' | 'everything') =>
  getIpc().invoke<void>('partition-order', partition ?? '', `clear-${what}`);

/** Settled when its cookies are on disk. The rest follows within seconds, and when the studio ends. */
export const flushPartition = (partition = '') =>
  getIpc().invoke<void>('partition-order', partition, 'flush');

/** For one in memory whose last page is gone: the browser lets go of it. */
export const endPartition = (partition: string) =>
  getIpc().send('partition-order', partition, 'end');

/** For the worker: keeps a hidden window of ours over a part of a page, until that window closes. */
export const placeOverlay = (pageId: string, windowId: string, bounds: Bounds) =>
  getIpc().send('embedded-overlay', pageId, windowId, inWholePixels(bounds));

/** For pages: tells whether their window hosts embedded pages, now and at each change. */
export function watchHosting(listener: (isHosting: boolean) => void): () => void {
  const release = getIpc().on('embedded-hosting', listener);
  getIpc().send('embedded-watch');
  return release;
}

/** For pages that host: embedded pages that touch one of these areas step aside. */
export const reportCovers = (areas: Bounds[]) => getIpc().send('embedded-covers', areas);
