import type { PixelMemory } from '../compositor/pixel-memory';
import type { OpenStream } from './media-streams';

/** Places in the shared memory that a stream writes its pictures to. */
export class PicturePlaces {
  private readonly all = new Set<number>();
  /** So many in all; fewer once pictures have been given back. */
  private wanted = 0;

  constructor(
    private readonly memory: PixelMemory,
    private readonly stream: OpenStream,
    private readonly length: number,
  ) {}

  want(count: number) {
    this.wanted = count;
    while (this.all.size < count) {
      // Some vectors are read a little past the end.
      const address = this.memory.allocate(this.length + 64);
      this.all.add(address);
      this.stream.addPlace(address);
    }
  }

  giveBack(address: number) {
    if (this.all.size <= this.wanted) this.stream.addPlace(address);
    else {
      this.all.delete(address);
      this.memory.release(address);
    }
  }

  /** Only when the stream has been closed: until then it may write. */
  release() {
    for (const address of this.all) this.memory.release(address);
    this.all.clear();
  }
}
