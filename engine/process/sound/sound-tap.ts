import type { EngineTime } from 'engine/process/parts';
import type { InputState } from 'engine/protocol';
import { FilterChain } from './filters';
import { blockLength, channels, positionOf } from './samples';
import { Timeline } from './timeline';

/** Older sound was held up, and so may be the order to mute it. */
const heldUpMs = 100;
const longestHeldUpMs = 10_000;

/**
 * Hands an input's sound on as soon as it is due, where the mixer would hold it for a tenth of a
 * second: too long for a conversation. It has been through filters of its own and is silent while
 * the input is muted; the fader is for the stream alone.
 */
export class SoundTap {
  private readonly filters = new FilterChain();
  private waiting: { samples: Float32Array; time: EngineTime }[] = [];
  private isMuted = new Timeline(false);
  private delayMs = 0;

  constructor(
    private readonly listener: (samples: Float32Array) => void,
    readonly isWanted = () => true,
  ) {}

  /** A mute counts for the sound from that position on. */
  update({ filters, muted, syncOffsetMs }: InputState, start = Number.NEGATIVE_INFINITY) {
    this.filters.update(filters);
    this.isMuted.put(muted, start);
    this.delayMs = syncOffsetMs;
  }

  write(samples: Float32Array, time: EngineTime) {
    this.waiting.push({ samples: samples.slice(), time });
    const now = performance.now();
    if (this.waiting[0].time + this.delayMs > now - heldUpMs) this.advance(now);
  }

  advance(now: EngineTime) {
    if (!this.isWanted()) this.flush();
    this.isMuted.forget(positionOf(now - longestHeldUpMs));
    while (this.waiting.length > 0 && this.waiting[0].time + this.delayMs <= now) {
      const { samples, time } = this.waiting.shift()!;
      for (let at = 0; at < samples.length; at += blockLength * channels) {
        const block = samples.subarray(at, at + blockLength * channels);
        this.filters.process(block, () => null);
        const isMuted = this.isMuted.at(positionOf(time) + at / channels);
        this.listener(isMuted ? block.fill(0) : block);
      }
    }
  }

  flush() {
    this.waiting = [];
  }

  close() {
    this.filters.close();
  }
}
