/*
 * Decodes a file at once and after each change, and swaps in what `make` gives for it. Each load
 * takes a new number and gives up after decoding if a later load or `close` has raised it, so an
 * old picture can't replace a newer one.
 */
import type { DecodedPicture } from '../drawing/decode-picture';
import { watchFile } from '../sources/watch-file';
import type { FilterTools } from './filter';

/** What a filter makes of a picture file, and makes anew when that changes. It outlasts the file. */
export class FileContent<Content extends { release(): void }> {
  current: Content | null = null;
  isOpening: boolean;
  private attempt = 0;
  private readonly stopWatching: (() => void) | undefined;

  constructor(
    private readonly path: string,
    private readonly tools: FilterTools,
    private readonly make: (picture: DecodedPicture) => Content,
  ) {
    this.isOpening = path !== '';
    if (!path) return;
    this.stopWatching = watchFile(path, () => void this.load());
    void this.load();
  }

  close() {
    this.attempt++;
    this.stopWatching?.();
    this.current?.release();
  }

  private async load() {
    const attempt = ++this.attempt;
    const { path, tools } = this;
    try {
      const picture = await tools.drawing.decodePicture(path);
      if (attempt !== this.attempt) return;
      // Made before the old content is released: if this throws, the old one stays in use.
      const content = this.make(picture);
      this.current?.release();
      this.current = content;
    } catch (error) {
      if (attempt !== this.attempt) return;
      tools.warn(`${path} can't be used: ${(error as Error).message}`);
    }
    // Reached after a failure as well, so that a file that can't be read doesn't keep its filter
    // opening for good.
    this.isOpening = false;
  }
}
