/** What became of the frames that were due since the process started. */
export class FrameCounts {
  total = 0;
  lagged = 0;
  /** By canvas, while an output misses them. */
  readonly skipped = new Map<number, number>();
  private drawn = new Map<number, number>();
  private since = performance.now();

  add(contextId: number, late: number, isMissed: boolean) {
    this.total += late + 1;
    this.lagged += late;
    this.skipped.set(contextId, (this.skipped.get(contextId) ?? 0) + (isMissed ? late : 0));
    this.drawn.set(contextId, (this.drawn.get(contextId) ?? 0) + 1);
  }

  /** Frames a second since the last call, of the first canvas. */
  takeRate(): number {
    const now = performance.now();
    const first = Math.min(...this.drawn.keys());
    const rate = ((this.drawn.get(first) ?? 0) * 1000) / (now - this.since);
    this.drawn.clear();
    this.since = now;
    return rate;
  }
}
