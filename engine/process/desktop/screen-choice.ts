import type { ScreenCast, ScreenCasts } from './screen-casts';

/** What one source shows of the desktop, from its first picture until it shows something else. */
export class ScreenChoice {
  private cast: ScreenCast | null = null;
  private resuming: Promise<ScreenCast> | null = null;
  private isClosed = false;

  constructor(
    private readonly casts: ScreenCasts,
    private readonly id: string,
  ) {}

  get pictureFolder() {
    return this.casts.pictureFolder;
  }

  /** Rejects where the desktop would ask, and for good once it has ended what it showed. */
  async open(withCursor: boolean): Promise<ScreenCast> {
    if (this.cast?.hasEnded) throw new Error('The desktop has ended it');
    if (this.cast?.withCursor === withCursor) return this.cast;
    this.resuming ??= this.resume(withCursor).finally(() => {
      this.resuming = null;
    });
    return this.resuming;
  }

  close() {
    this.isClosed = true;
    this.cast?.close();
  }

  private async resume(withCursor: boolean) {
    const before = this.cast;
    try {
      this.cast = await this.casts.resume(this.id, withCursor);
    } catch (error) {
      if (!before) throw error;
      // A desktop that remembers nothing shows the cursor as it did.
      before.withCursor = withCursor;
      return before;
    }
    before?.close();
    if (this.isClosed) this.cast.close();
    return this.cast;
  }
}
