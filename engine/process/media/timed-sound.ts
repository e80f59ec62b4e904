import { channels, sampleBytes, samplesPerMs } from '../sound/samples';

/** No sound is so loud. */
const mark = 2 ** 100;

/**
 * Filters of ffmpeg, after which the first sample is a mark on the left, and its time in seconds on the right. With
 * other channels ffmpeg begins anew with all filters, and so tells the time again.
 */
export const tellTime = (speed: number) => [
  'aformat=channel_layouts=stereo',
  `aeval='if(n,val(0),${mark})|if(n,val(1),t/${speed})':c=same:enable='eq(n,0)'`,
];

/** Reads the sound of a command, which comes in pieces that are cut anywhere. */
export class TimedSound {
  /** Of the next sample, in samples since the beginning. */
  private position = 0;
  private rest: Buffer = Buffer.alloc(0);

  get endMs(): number {
    return this.position / samplesPerMs;
  }

  read(data: Uint8Array): { samples: Float32Array; startMs: number }[] {
    const all = this.rest.length > 0 ? Buffer.concat([this.rest, data]) : data;
    const length = all.length - (all.length % sampleBytes);
    this.rest = Buffer.from(all.subarray(length));
    // The samples must begin at a multiple of their size.
    const samples = new Float32Array(length / Float32Array.BYTES_PER_ELEMENT);
    new Uint8Array(samples.buffer).set(all.subarray(0, length));
    const pieces = [];
    for (let from = 0; from < samples.length; ) {
      if (samples[from] === mark) {
        this.position = Math.round(samples[from + 1] * 1000 * samplesPerMs) + 1;
        from += channels;
      }
      const next = samples.indexOf(mark, from);
      const piece = samples.subarray(from, next < 0 ? undefined : next);
      if (piece.length > 0) pieces.push({ samples: piece, startMs: this.endMs });
      this.position += piece.length / channels;
      from += piece.length;
    }
    return pieces;
  }
}
