import { overlap } from 'util/rect';
import type { Bounds } from '../types';

/**
 * Embedded pages lie above everything that their window draws. Its page therefore tells where it
 * shows dialogs and popups, for as long as it is told that it hosts any.
 */
export class Host {
  /** Null until the page has told. */
  private covers: Bounds[] | null = null;
  private readonly guests = new Set<() => void>();

  constructor(private readonly send: (channel: string, isHosting: boolean) => void) {}

  /** Returns what ends the stay. */
  admit(onCoversChanged: () => void): () => void {
    this.guests.add(onCoversChanged);
    if (this.guests.size === 1) this.tellPage();
    return () => {
      this.guests.delete(onCoversChanged);
      if (this.guests.size === 0) this.tellPage();
    };
  }

  tellPage() {
    this.setCovers(null);
    this.send('embedded-hosting', this.guests.size > 0);
  }

  setCovers(covers: Bounds[] | null) {
    this.covers = covers;
    for (const onCoversChanged of this.guests) onCoversChanged();
  }

  isFree(area: Bounds): boolean {
    return this.covers?.every(cover => overlap(cover, area) === 0) ?? false;
  }
}
