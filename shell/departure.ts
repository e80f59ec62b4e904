import type { BrowserPage } from 'util/browser-pipe';

/** A document asks its user in both cases: before another takes its place, and when its window is closed. */
export class Departure {
  /** What is about to take the place of the document. Nothing when the window is to close. */
  next: 'reload' | 'other' | null = null;
  private readonly releases: (() => void)[];

  constructor(page: BrowserPage) {
    const end = () => {
      this.next = null;
    };
    this.releases = [
      page.on('Page.frameRequestedNavigation', ({ frameId, reason }) => {
        if (frameId === page.targetId) this.next = reason === 'reload' ? reason : 'other';
      }),
      // Those of the browser itself are not requested.
      page.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
        const isStaying = /sameDocument/i.test(navigationType);
        if (frameId === page.targetId && !isStaying) this.next ??= 'other';
      }),
      page.on('Page.frameClearedScheduledNavigation', end),
      page.on('Page.frameStoppedLoading', end),
      page.on('Page.frameNavigated', end),
    ];
  }

  release() {
    for (const release of this.releases) release();
  }
}
