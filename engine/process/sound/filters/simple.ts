import type { Settings } from 'engine/protocol';
import { toNumber } from '../../setting-values';
import { toMultiplier } from '../samples';
import type { SoundFilter } from './filter';

export class Gain implements SoundFilter {
  private multiplier = 1;

  update(settings: Settings) {
    this.multiplier = toMultiplier(toNumber(settings.db, -30, 30, 0));
  }

  process(block: Float32Array) {
    for (let index = 0; index < block.length; index++) block[index] *= this.multiplier;
  }
}

export class InvertPolarity implements SoundFilter {
  update() {}

  process(block: Float32Array) {
    for (let index = 0; index < block.length; index++) block[index] = -block[index];
  }
}
