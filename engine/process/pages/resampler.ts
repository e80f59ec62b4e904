import { channels, samplesPerMs } from '../sound/samples';

/** Samples on each side that a new one is made of. */
const reach = 12;
const taps = 2 * reach;
/** Places between two samples that have weights of their own. */
const phases = 512;

/** Brings interleaved stereo to the engine's rate, piece by piece and without a seam. */
export class Resampler {
  private readonly step: number;
  private readonly weights = new Float32Array((phases + 1) * taps);
  /** The end of the last piece. */
  private kept = new Float32Array(taps * channels);
  /** Of the next new sample, counted from the first kept one. */
  private position = taps;

  constructor(readonly rate: number) {
    this.step = rate / (samplesPerMs * 1000);
    // What the new rate can't hold must go, or it comes back as lower tones.
    const passed = Math.min(1, 1 / this.step);
    for (let phase = 0; phase <= phases; phase++) {
      for (let tap = 0; tap < taps; tap++) {
        const distance = tap + 1 - reach - phase / phases;
        const angle = Math.PI * distance * passed;
        const window = Math.cos((Math.PI * distance) / taps) ** 2;
        this.weights[phase * taps + tap] = passed * window * (angle ? Math.sin(angle) / angle : 1);
      }
    }
  }

  convert(piece: Float32Array): Float32Array {
    const { weights, step } = this;
    const all = new Float32Array(this.kept.length + piece.length);
    all.set(this.kept);
    all.set(piece, this.kept.length);
    const length = all.length / channels;
    const count = Math.max(0, Math.ceil((length - reach - this.position) / step));
    const result = new Float32Array(count * channels);
    for (let index = 0; index < count; index++) {
      const exact = this.position + index * step;
      const before = Math.min(Math.floor(exact), length - reach - 1);
      const firstWeight = Math.round((exact - before) * phases) * taps;
      for (let channel = 0; channel < channels; channel++) {
        const first = (before + 1 - reach) * channels + channel;
        let sum = 0;
        for (let tap = 0; tap < taps; tap++) {
          sum += weights[firstWeight + tap] * all[first + tap * channels];
        }
        result[index * channels + channel] = sum;
      }
    }
    this.position += count * step - (length - taps);
    this.kept = all.slice(-taps * channels);
    return result;
  }
}
