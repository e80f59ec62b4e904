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
  private lateSince: EngineTime | null = null;

  timeOf(length: number, arrival: EngineTime): EngineTime {
    const countedMs = this.count / samplesPerMs;
    this.count += length;
    const earliest = arrival - this.count / samplesPerMs;
    // allows for a device that runs a little slow
    const slack = (arrival - this.lastArrival) * slowestDevice;
    this.lastArrival = arrival;
    const start = this.start ?? earliest;
    const mostBack = start - (length / samplesPerMs) * mostCorrected;
    this.start = Math.min(Math.max(earliest, mostBack), start + slack);

    if (earliest - this.start < gap.lateMs) this.lateSince = null;
    else this.lateSince ??= arrival;
    if (this.lateSince !== null && arrival - this.lateSince > gap.forMs) this.start = earliest;
    return this.start + countedMs;
  }
}
