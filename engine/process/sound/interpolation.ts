import { channels } from './samples';

/** Samples on each side that a new one is made of. */
export const reach = 12;
const taps = 2 * reach;
/** Places between two samples that have weights of their own. */
const phases = 512;

/** The sound between two samples, so that high tones keep their level. */
export class Interpolation {
  private readonly weights = new Float32Array((phases + 1) * taps);

  /** Of the tones, only that share is left: what a lower rate can't hold would come back as lower ones. */
  constructor(passed = 1) {
    for (let phase = 0; phase <= phases; phase++) {
      const weights = Array.from({ length: taps }, (_, tap) => {
        const distance = tap + 1 - reach - phase / phases;
        const angle = Math.PI * distance * passed;
        const window = Math.cos((Math.PI * distance) / taps) ** 2;
        return window * (angle ? Math.sin(angle) / angle : 1);
      });
      const sum = weights.reduce((total, weight) => total + weight);
      this.weights.set(
        weights.map(weight => weight / sum),
        phase * taps,
      );
    }
  }

  /** One channel of interleaved samples, at a place that has `reach` of them on each side. */
  at(samples: Float32Array, place: number, channel: number): number {
    const before = Math.min(Math.floor(place), samples.length / channels - reach - 1);
    const firstWeight = Math.round((place - before) * phases) * taps;
    const first = (before + 1 - reach) * channels + channel;
    let sum = 0;
    for (let tap = 0; tap < taps; tap++) {
      sum += this.weights[firstWeight + tap] * samples[first + tap * channels];
    }
    return sum;
  }
}
