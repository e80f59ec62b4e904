import { channels, samplesPerMs } from './samples';

/** What holds from which sample on. The mixer works in the past, and asks for what held then. */
export class Timeline<Value> {
  private entries: { start: number; value: Value }[];

  constructor(first: Value) {
    this.entries = [{ start: Number.NEGATIVE_INFINITY, value: first }];
  }

  get latest(): Value {
    return this.entries.at(-1)!.value;
  }

  put(value: Value, start: number) {
    this.entries = this.entries.filter(entry => entry.start < start);
    this.entries.push({ start, value });
  }

  at(position: number): Value {
    return (this.entries.findLast(({ start }) => start <= position) ?? this.entries[0]).value;
  }

  /** Nobody asks for what held before that position. */
  forget(position: number) {
    while (this.entries.length > 1 && this.entries[1].start <= position) this.entries.shift();
  }
}

/** Short enough for the first sound of a word, and long enough not to click. */
export const softMs = 10;

interface Ramp {
  start: number;
  length: number;
  from: number;
  to: number;
}

/** A gain that changes at known samples, so that each change counts for the sound of its own moment. */
export class GainCourse {
  private ramps: Timeline<Ramp>;

  constructor(gain: number) {
    this.ramps = new Timeline({ start: Number.NEGATIVE_INFINITY, length: 1, from: gain, to: gain });
  }

  set(gain: number, start: number, rampMs = softMs) {
    if (gain === this.ramps.latest.to) return;
    const length = Math.max(1, rampMs * samplesPerMs);
    this.ramps.put({ start, length, from: this.at(start), to: gain }, start);
  }

  at(position: number): number {
    const { start, length, from, to } = this.ramps.at(position);
    return from + (to - from) * Math.min(1, Math.max(0, (position - start) / length));
  }

  forget(position: number) {
    this.ramps.forget(position);
  }

  /** Null when nothing is left to hear. What passes whole stays the same block. */
  pass(block: Float32Array, position: number): Float32Array | null {
    if (this.isSteady(1, position)) return block;
    const part = block.slice();
    return this.apply(part, position) ? part : null;
  }

  /** False when nothing is left to hear: the block is then as it was. */
  apply(block: Float32Array, position: number): boolean {
    if (this.isSteady(0, position)) return false;
    if (this.isSteady(1, position)) return true;
    for (let index = 0; index < block.length; index += channels) {
      const gain = this.at(position + index / channels);
      for (let channel = 0; channel < channels; channel++) block[index + channel] *= gain;
    }
    return true;
  }

  private isSteady(gain: number, position: number) {
    const { start, length, to } = this.ramps.latest;
    return to === gain && start + length <= position;
  }
}
