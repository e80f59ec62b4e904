import type { PictureFile } from './picture-file';
import type { ScreenCast, ScreenCasts } from './screen-casts';

/** What one source shows of the desktop, from its first picture until it shows something else. */
export class ScreenChoice {
  /** Of the time when it was shown last. */
  private picture: PictureFile | null = null;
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

  /** Rejects where the desktop would ask, and for good once the user has ended it there. */
  async open(withCursor: boolean): Promise<ScreenCast> {
    if (this.cast?.end === 'user') throw new Error('The user has ended it');
    if (this.cast?.end === 'crash') this.cast = null;
    if (this.cast?.withCursor === withCursor) return this.cast;
    this.resuming ??= this.resume(withCursor).finally(() => {
      this.resuming = null;
    });
    return this.resuming;
  }

  close() {
    this.isClosed = true;
    this.takePicture()?.close();
    this.cast?.close();
  }

  /** It is still what the desktop shows if that tells of no change. */
  get hasPicture(): boolean {
    return this.picture !== null && this.casts.hearsAllChanges;
  }

  leavePicture(picture: PictureFile) {
    this.takePicture()?.close();
    if (this.isClosed) picture.close();
    else this.picture = picture;
  }

  /** It is the caller's from now on. */
  takePicture(): PictureFile | null {
    const { picture } = this;
    this.picture = null;
    return picture;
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
