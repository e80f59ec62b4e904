import type { EngineTime } from 'engine/process/parts';
import { samplesPerMs } from './samples';

const slowestDevice = 0.0005;
/** Sound that comes this late, for this long, wasn't held up on its way: the device has left some out. */
const gap = { lateMs: 60, forMs: 500 };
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
    // What was kept while nobody listened comes quicker than it was recorded, and shows no gap.
    const isCatchingUp = late !== null && late.start - earliest > gap.lateMs;
    if (earliest - this.start < gap.lateMs) this.late = null;
    else if (!late || isCatchingUp || silence > gap.forMs)
      this.late = { since: arrival, start: earliest };
    else if (arrival - late.since > gap.forMs) this.start = earliest;
    return this.start + countedMs;
  }
}
