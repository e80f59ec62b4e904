/** Measured with a film: the browser has a sound this long before it tells of the picture that belongs to it. */
const inBrowserMs = 20;
/** Until a page has shown enough pictures to tell. */
const usualMs = 35;
const longestMs = 500;
const remembered = 15;

/** How long a page's pictures take to the canvas: its sound waits as long. */
export class PictureDelay {
  private readonly last: number[] = Array(remembered).fill(usualMs);

  add(milliseconds: number) {
    this.last.shift();
    this.last.push(Math.max(0, Math.min(longestMs, milliseconds)));
  }

  /** The median: single slow pictures don't move the sound. */
  get milliseconds(): number {
    return inBrowserMs + this.last.toSorted((a, b) => a - b)[remembered >> 1];
  }
}
