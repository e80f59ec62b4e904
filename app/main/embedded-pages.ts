import type { GuestInfo } from 'shell/client/guest-messages';
import type { GuestBridge } from 'shell/embedded/guest-bridge';
import type {
  EmbeddedPageOptions,
  EmbeddedPageOrders,
  EmitEvent,
  ShellEmbeddedPage,
} from 'shell/embedded/types';
import type { Bounds, Shell, ShellWindow } from 'shell/types';

/** A page of ours, or the worker, with which the program ends. */
export type Owner = Pick<ShellWindow, 'send'> & Partial<Pick<ShellWindow, 'onPageEnded'>>;

/** Embedded pages by the ids that their owners gave them. Orders wait until a page is there. */
export class EmbeddedPages {
  /** Null for one that could not be opened. */
  private readonly pages = new Map<string, Promise<ShellEmbeddedPage | null>>();

  constructor(
    private readonly shell: Promise<Shell>,
    private readonly log: (...values: unknown[]) => void,
  ) {}

  open(owner: Owner, id: string, options: EmbeddedPageOptions) {
    const stopWatchingOwner = owner.onPageEnded?.(() => this.order(id, 'destroy', []));
    const emit: EmitEvent = (name, ...args) => {
      owner.send(`embedded-${name} ${id}`, ...args);
      if (name !== 'destroyed') return;
      stopWatchingOwner?.();
      this.pages.delete(id);
    };
    const page = this.shell.then(shell => shell.openEmbeddedPage(options, emit));
    this.pages.set(
      id,
      page.catch(error => {
        this.log('An embedded page could not be opened:', error);
        emit('destroyed');
        return null;
      }),
    );
  }

  /** Orders can cross the news that the page is gone. They do nothing then. */
  async order(id: string, order: keyof EmbeddedPageOrders, args: unknown[]) {
    const page = await this.pages.get(id);
    return page && (page[order] as (...args: unknown[]) => unknown)(...args);
  }

  /** In turn with the orders, so that a load finds the API that was exposed before it. */
  async withGuestBridge(id: string, use: (bridge: GuestBridge) => unknown) {
    const page = await this.pages.get(id);
    if (!page) return;
    if (!page.guestBridge) throw new Error('The page was made without enableGuestApi');
    await use(page.guestBridge);
  }

  exposeApi(host: Owner, info: GuestInfo) {
    return this.withGuestBridge(info.webContentsId, bridge =>
      bridge.expose(info, request => host.send(info.ipcChannel, request)),
    );
  }

  async nativeHandleOf(id: string) {
    return (await this.pages.get(id))?.nativeHandle;
  }

  async placeOverlay(id: string, window: ShellWindow | undefined, bounds: Bounds) {
    const page = await this.pages.get(id);
    if (window) page?.placeOverlay(window, bounds);
  }

  async changeHost(id: string, change: 'attach' | 'detach', host: ShellWindow | undefined) {
    const page = await this.pages.get(id);
    if (host) page?.[change](host);
  }
}
