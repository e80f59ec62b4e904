import type { Bitmap } from '../compositor/bitmap';
import type { Compositor } from '../compositor/compositor';
import type { MediaStreams, OpenStream } from './media-streams';
import { type MovieOptions, movieStream } from './movie-command';
import { drawPicture, pictureLength } from './movie-pictures';

/** What a film begins with, to be shown until its decoder has started. */
export class FirstPicture {
  /** There is nothing more to wait for, whether it has come or not. */
  readonly settled: Promise<void>;
  private readonly address: number;
  private readonly stream: OpenStream;
  private hasCome = false;
  private isClosed = false;
  private isReleased = false;

  constructor(
    private readonly compositor: Compositor,
    media: MediaStreams,
    private readonly options: MovieOptions,
  ) {
    const info = { ...options.info, hasSound: false };
    const length = pictureLength(info.video!);
    // Some vectors are read a little past the end.
    this.address = compositor.memory.allocate(length + 64);
    let settle!: () => void;
    this.settled = new Promise(resolve => {
      settle = resolve;
    });
    this.stream = media.open(
      { ...movieStream({ ...options, info, loops: false, from: 0 }), pictureLength: length },
      {
        onFrame: () => {
          this.hasCome = true;
          this.end();
        },
        onEnd: () => this.end(),
        onClosed: () => {
          if (this.isClosed) return;
          this.isClosed = true;
          if (this.isReleased || !this.hasCome) compositor.memory.release(this.address);
          settle();
        },
      },
    );
    this.stream.addPlace(this.address);
  }

  /** False while there is nothing to draw. */
  drawOn(bitmap: Bitmap): boolean {
    if (!this.hasCome || this.isReleased) return false;
    drawPicture(this.compositor, this.options.info.video!, this.address, bitmap);
    return true;
  }

  release() {
    if (this.isReleased) return;
    this.isReleased = true;
    if (!this.isClosed) this.end();
    else if (this.hasCome) this.compositor.memory.release(this.address);
  }

  private end() {
    if (!this.isClosed) this.stream.close();
  }
}
