import type { EngineTime } from 'engine/process/parts';
import type { InputState } from 'engine/protocol';
import { FilterChain } from './filters';
import { blockLength, channels } from './samples';

/**
 * Hands an input's sound on as soon as it is due, where the mixer would hold it for a tenth of a
 * second: too long for a conversation. It has been through filters of its own and is silent while
 * the input is muted; the fader is for the stream alone.
 */
export class SoundTap {
  private readonly filters = new FilterChain();
  private waiting: { samples: Float32Array; time: EngineTime }[] = [];
  private isMuted = false;
  private delayMs = 0;

  constructor(
    private readonly listener: (samples: Float32Array) => void,
    readonly isWanted = () => true,
  ) {}

  update({ filters, muted, syncOffsetMs }: InputState) {
    this.filters.update(filters);
    this.isMuted = muted;
    this.delayMs = syncOffsetMs;
  }

  write(samples: Float32Array, time: EngineTime) {
    this.waiting.push({ samples: samples.slice(), time });
    this.advance(performance.now());
  }

  advance(now: EngineTime) {
    if (!this.isWanted()) this.flush();
    while (this.waiting.length > 0 && this.waiting[0].time + this.delayMs <= now) {
      const { samples } = this.waiting.shift()!;
      for (let at = 0; at < samples.length; at += blockLength * channels) {
        const block = samples.subarray(at, at + blockLength * channels);
        this.filters.process(block, () => null);
        this.listener(this.isMuted ? block.fill(0) : block);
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
