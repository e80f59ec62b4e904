import { firstValueFrom, Subject } from 'rxjs';
import { filter } from 'rxjs/operators';
import { settlesWithin } from 'util/time';

/** A page that takes longer hangs, or waits for a server. */
const patience = 5000;

/**
 * The windows whose pages show views. When these go they hand in what the user has just typed, and
 * whatever that belongs to must still be there.
 */
export class PageViews {
  private readonly windowIds = new Set<string>();
  private readonly changed = new Subject<void>();

  note(windowId: string, areShown: boolean) {
    if (areShown) this.windowIds.add(windowId);
    else this.windowIds.delete(windowId);
    this.changed.next();
  }

  async gone() {
    if (this.windowIds.size === 0) return;
    const last = firstValueFrom(this.changed.pipe(filter(() => this.windowIds.size === 0)));
    if (await settlesWithin(patience, last)) return;
    console.warn(`These windows still show views: ${[...this.windowIds].join(', ')}`);
  }
}
