import type { EngineTime } from 'engine/process/parts';
import { samplesPerMs } from './samples';

const slowestDevice = 0.0005;
/** Sound that comes this late, for this long, wasn't held up on its way: the device has left some out. */
const gap = { lateMs: 60, forMs: 500 };
/**
 * On a busy machine sound comes later and later for a while, and then all that was held up. From here on it counts
 * as a gap, since a device may also leave some out again and again: the mixer doesn't wait much longer.
 */
const mostPiledUpMs = 400;
/**
 * Sound that was held up for longer comes all at once in the end, and shows that the clock is late. Each
 * piece takes it back by this share of its own length: else all would have the same time.
 */
const mostCorrected = 0.5;

/**
 * Tells when samples were recorded. They arrive unevenly, but never too early: the quickest ones show
 * the device's clock, and the count of samples tells the time from there.
 */
export class DeviceClock {
  private count = 0;
  private start: EngineTime | null = null;
  private lastArrival = 0;
  /** Since when sound comes late, and the start that it then stood for. Null while it is on time. */
  private late: { since: EngineTime; start: EngineTime } | null = null;

  timeOf(length: number, arrival: EngineTime): EngineTime {
    const countedMs = this.count / samplesPerMs;
    this.count += length;
    const earliest = arrival - this.count / samplesPerMs;
    const silence = arrival - this.lastArrival;
    // allows for a device that runs a little slow
    const slack = silence * slowestDevice;
    this.lastArrival = arrival;
    const start = this.start ?? earliest;
    const mostBack = start - (length / samplesPerMs) * mostCorrected;
    this.start = Math.min(Math.max(earliest, mostBack), start + slack);

    const { late } = this;
    const lateMs = earliest - this.start;
    const change = late ? earliest - late.start : 0;
    const isPilingUp = change > gap.lateMs && lateMs < mostPiledUpMs;
    // What was kept while nobody listened comes quicker than it was recorded, and shows no gap.
    const isCatchingUp = change < -gap.lateMs;
    if (lateMs < gap.lateMs) this.late = null;
    else if (!late || isPilingUp || isCatchingUp || silence > gap.forMs)
      this.late = { since: arrival, start: earliest };
    else if (arrival - late.since > gap.forMs) this.start = earliest;
    return this.start + countedMs;
  }
}
