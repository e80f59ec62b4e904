import type { MeterRecord } from 'engine/protocol';
import { channels, silence, toDecibels } from './samples';

/** A fader that is down still has a finite gain: the studio subtracts it again. */
const lowestGain = -100;

type Levels = Omit<MeterRecord, 'handle'>;

export function silentLevels(): Levels {
  const levels = Array<number>(channels).fill(silence);
  return { inputPeak: levels, peak: levels, magnitude: levels };
}

/** The level of one input between two readings, before its fader. */
export class Meter {
  private peaks = new Float32Array(channels);
  private squares = new Float64Array(channels);
  private count = 0;

  measure(block: Float32Array) {
    for (let index = 0; index < block.length; index += channels) {
      for (let channel = 0; channel < channels; channel++) {
        const sample = Math.abs(block[index + channel]);
        if (sample > this.peaks[channel]) this.peaks[channel] = sample;
        this.squares[channel] += sample * sample;
      }
    }
    this.count += block.length / channels;
  }

  /** Null when nothing was measured since the last reading. */
  read(volume: number): Levels | null {
    if (this.count === 0) return null;
    const gain = volume > 0 ? Math.max(toDecibels(volume), lowestGain) : lowestGain;
    const withGain = (level: number) => (level === silence ? silence : level + gain);
    const inputPeak = [...this.peaks].map(toDecibels);
    const average = [...this.squares].map(sum => toDecibels(Math.sqrt(sum / this.count)));
    this.peaks.fill(0);
    this.squares.fill(0);
    this.count = 0;
    return { inputPeak, peak: inputPeak.map(withGain), magnitude: average.map(withGain) };
  }
}
