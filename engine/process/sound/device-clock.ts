import type { EngineTime } from 'engine/process/parts';
import { samplesPerMs } from './samples';

const slowestDevice = 0.0005;
/** Sound that comes this late, for this long, wasn't held up on its way: the device has left some out. */
const gap = { lateMs: 60, forMs: 500 };

/**
 * Tells when samples were recorded. They arrive unevenly, but never too early: the quickest ones show
 * the device's clock, and the count of samples tells the time from there.
 */
export class DeviceClock {
  private count = 0;
  private start = Number.POSITIVE_INFINITY;
  private lastArrival = 0;
  private lateSince: EngineTime | null = null;

  timeOf(length: number, arrival: EngineTime): EngineTime {
    const countedMs = this.count / samplesPerMs;
    this.count += length;
    const earliest = arrival - this.count / samplesPerMs;
    // allows for a device that runs a little slow
    const slack = (arrival - this.lastArrival) * slowestDevice;
    this.lastArrival = arrival;
    this.start = Math.min(earliest, this.start + slack);

    if (earliest - this.start < gap.lateMs) this.lateSince = null;
    else this.lateSince ??= arrival;
    if (this.lateSince !== null && arrival - this.lateSince > gap.forMs) this.start = earliest;
    return this.start + countedMs;
  }
}
