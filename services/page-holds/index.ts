import { Inject, Service } from 'services/core';
import type { WindowsService } from 'services/windows';
import { getIpc } from 'shell/client/ipc';

interface Hold {
  windowId: string;
  releases: (() => void)[];
}

/**
 * What lasts for as long as a view is shown, such as suspended hotkeys. A page that crashes or is
 * reloaded can't give anything back, so the worker does. Views take a hold with `usePageHold`.
 */
export class PageHoldsService extends Service {
  @Inject() private windowsService!: WindowsService;

  private readonly holds = new Map<string, Hold>();

  override init() {
    getIpc().on('page-ended', (windowId: string) => this.endAllOf(windowId));
    this.windowsService.windowUpdated.subscribe(({ windowId, options }) => {
      if (!options.isShown) this.endAllOf(windowId);
    });
  }

  begin(holdId: string, windowId: string) {
    if (!this.isHeld(holdId)) this.holds.set(holdId, { windowId, releases: [] });
  }

  end(holdId: string) {
    const releases = this.holds.get(holdId)?.releases ?? [];
    this.holds.delete(holdId);
    for (const release of releases) release();
  }

  isHeld(holdId: string): boolean {
    return this.holds.has(holdId);
  }

  /** Worker only. `release` runs when the hold ends; at once if it has ended already. */
  add(holdId: string, release: () => void) {
    const hold = this.holds.get(holdId);
    if (hold) hold.releases.push(release);
    else release();
  }

  private endAllOf(windowId: string) {
    for (const [holdId, hold] of this.holds) {
      if (hold.windowId === windowId) this.end(holdId);
    }
  }
}
