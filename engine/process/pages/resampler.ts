import { Interpolation, reach } from '../sound/interpolation';
import { channels, samplesPerMs } from '../sound/samples';

const keptLength = 2 * reach;

/** Brings interleaved stereo to the engine's rate, piece by piece and without a seam. */
export class Resampler {
  private readonly step: number;
  private readonly interpolation: Interpolation;
  /** The end of the last piece. */
  private kept = new Float32Array(keptLength * channels);
  /** Of the next new sample, counted from the first kept one. */
  private position = keptLength;

  constructor(readonly rate: number) {
    this.step = rate / (samplesPerMs * 1000);
    this.interpolation = new Interpolation(Math.min(1, 1 / this.step));
  }

  convert(piece: Float32Array): Float32Array {
    const { interpolation, step } = this;
    const all = new Float32Array(this.kept.length + piece.length);
    all.set(this.kept);
    all.set(piece, this.kept.length);
    const length = all.length / channels;
    const count = Math.max(0, Math.ceil((length - reach - this.position) / step));
    const result = new Float32Array(count * channels);
    for (let index = 0; index < result.length; index++) {
      const place = this.position + Math.floor(index / channels) * step;
      result[index] = interpolation.at(all, place, index % channels);
    }
    this.position += count * step - (length - keptLength);
    this.kept = all.slice(-keptLength * channels);
    return result;
  }
}
