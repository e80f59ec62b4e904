import type { Settings } from 'engine/protocol';
import { toNumber } from '../../setting-values';
import { channels, samplesPerMs, toDecibels, toMultiplier } from '../samples';
import type { SoundFilter } from './filter';

/** How much of the way to a new value is left after one sample. */
const remaining = (milliseconds: number) =>
  milliseconds > 0 ? Math.exp(-1 / (milliseconds * samplesPerMs)) : 0;

const loudest = (block: Float32Array, index: number) =>
  Math.max(Math.abs(block[index]), Math.abs(block[index + 1]));

/** The level of a sound, which rises with the attack time and falls with the release time. */
class Envelope {
  private level = 0;
  private rising = 0;
  private falling = 0;

  setTimes(attackMs: number, releaseMs: number) {
    this.rising = remaining(attackMs);
    this.falling = remaining(releaseMs);
  }

  follow(sample: number) {
    const left = sample > this.level ? this.rising : this.falling;
    this.level = sample + (this.level - sample) * left;
    return this.level;
  }
}

/** Turns sound above the threshold down; with a sidechain, whenever the other input is louder. */
export class Compressor implements SoundFilter {
  private envelope = new Envelope();
  private slope = 0;
  private threshold = 0;
  private output = 1;

  update(settings: Settings) {
    this.slope = 1 - 1 / toNumber(settings.ratio, 1, 32, 10);
    this.threshold = toNumber(settings.threshold, -60, 0, -18);
    this.output = toMultiplier(toNumber(settings.output_gain, -32, 32, 0));
    this.envelope.setTimes(
      toNumber(settings.attack_time, 1, 500, 6),
      toNumber(settings.release_time, 1, 1000, 60),
    );
  }

  process(block: Float32Array, sidechain: Float32Array | null) {
    const judged = sidechain ?? block;
    for (let index = 0; index < block.length; index += channels) {
      const over = toDecibels(this.envelope.follow(loudest(judged, index))) - this.threshold;
      const gain = this.output * (over > 0 ? toMultiplier(-over * this.slope) : 1);
      block[index] *= gain;
      block[index + 1] *= gain;
    }
  }
}

/** Lets nothing through above the threshold. */
export class Limiter implements SoundFilter {
  private envelope = new Envelope();
  private threshold = 1;

  update(settings: Settings) {
    this.threshold = toMultiplier(toNumber(settings.threshold, -60, 0, -6));
    this.envelope.setTimes(0, toNumber(settings.release_time, 1, 1000, 60));
  }

  process(block: Float32Array) {
    for (let index = 0; index < block.length; index += channels) {
      const level = this.envelope.follow(loudest(block, index));
      if (level <= this.threshold) continue;
      block[index] *= this.threshold / level;
      block[index + 1] *= this.threshold / level;
    }
  }
}

/** Turns quiet sound further down. */
export class Expander implements SoundFilter {
  private envelope = new Envelope();
  private ratio = 1;
  private threshold = 0;
  private output = 1;

  update(settings: Settings) {
    this.ratio = toNumber(settings.ratio, 1, 20, 2);
    this.threshold = toNumber(settings.threshold, -60, 0, -40);
    this.output = toMultiplier(toNumber(settings.output_gain, -32, 32, 0));
    this.envelope.setTimes(
      toNumber(settings.attack_time, 1, 100, 10),
      toNumber(settings.release_time, 1, 1000, 50),
    );
  }

  process(block: Float32Array) {
    for (let index = 0; index < block.length; index += channels) {
      const under = this.threshold - toDecibels(this.envelope.follow(loudest(block, index)));
      const reduction = under > 0 ? Math.min(under * (this.ratio - 1), 60) : 0;
      const gain = this.output * toMultiplier(-reduction);
      block[index] *= gain;
      block[index + 1] *= gain;
    }
  }
}

/** Silence until the sound is loud enough, and again once it has been quiet for a while. */
export class NoiseGate implements SoundFilter {
  private envelope = new Envelope();
  private openAbove = 0;
  private closeBelow = 0;
  private holdSamples = 0;
  private opening = 0;
  private closing = 0;

  private isOpen = false;
  private quietFor = 0;
  private gain = 0;

  constructor() {
    // long enough to bridge the gaps of a low tone
    this.envelope.setTimes(0, 10);
  }

  update(settings: Settings) {
    const open = toNumber(settings.open_threshold, -96, 0, -26);
    this.openAbove = toMultiplier(open);
    this.closeBelow = toMultiplier(Math.min(open, toNumber(settings.close_threshold, -96, 0, -32)));
    this.holdSamples = toNumber(settings.hold_time, 1, 10_000, 200) * samplesPerMs;
    const step = (time: unknown, missing: number) =>
      1 / (toNumber(time, 1, 10_000, missing) * samplesPerMs);
    this.opening = step(settings.attack_time, 25);
    this.closing = step(settings.release_time, 150);
  }

  process(block: Float32Array) {
    for (let index = 0; index < block.length; index += channels) {
      const level = this.envelope.follow(loudest(block, index));
      if (level > this.openAbove) this.isOpen = true;
      this.quietFor = level < this.closeBelow ? this.quietFor + 1 : 0;
      if (this.quietFor > this.holdSamples) this.isOpen = false;

      this.gain = this.isOpen
        ? Math.min(1, this.gain + this.opening)
        : Math.max(0, this.gain - this.closing);
      block[index] *= this.gain;
      block[index + 1] *= this.gain;
    }
  }
}
