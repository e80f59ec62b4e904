import type { FilterState, Handle } from 'engine/protocol';
import { blockLength, channels } from '../samples';
import { Compressor, Expander, Limiter, NoiseGate } from './dynamics';
import type { SoundFilter } from './filter';
import { NoiseSuppression } from './noise-suppression';
import { Gain, InvertPolarity } from './simple';

const noSound = new Float32Array(blockLength * channels);

const types: Record<string, new () => SoundFilter> = {
  gain_filter: Gain,
  invert_polarity_filter: InvertPolarity,
  noise_gate_filter: NoiseGate,
  noise_suppress_filter: NoiseSuppression,
  compressor_filter: Compressor,
  limiter_filter: Limiter,
  expander_filter: Expander,
};

/** The sound filters of one input, in their order. Each keeps its memory while others come and go. */
export class FilterChain {
  private filters = new Map<Handle, SoundFilter>();
  private active: { filter: SoundFilter; sidechain: string | null }[] = [];

  update(states: FilterState[]) {
    const gone = new Set(this.filters.keys());
    this.active = [];
    for (const { handle, type, enabled, settings } of states) {
      const Type = types[type];
      if (!Type || !enabled) continue;
      gone.delete(handle);
      const filter = this.filters.get(handle) ?? new Type();
      this.filters.set(handle, filter);
      filter.update(settings);
      const other = settings.sidechain_source;
      const sidechain = typeof other === 'string' && other !== 'none' ? other : null;
      this.active.push({ filter, sidechain });
    }
    for (const handle of gone) {
      this.filters.get(handle)?.close?.();
      this.filters.delete(handle);
    }
  }

  get latency() {
    return this.active.reduce((sum, { filter }) => sum + (filter.latency ?? 0), 0);
  }

  get hasSidechain() {
    return this.active.some(({ sidechain }) => sidechain !== null);
  }

  /** `soundOf` gives the sound of another input by its name, null when it can't be heard. */
  process(block: Float32Array, soundOf: (name: string) => Float32Array | null) {
    for (const { filter, sidechain } of this.active) {
      filter.process(block, sidechain === null ? null : (soundOf(sidechain) ?? noSound));
    }
  }

  close() {
    this.update([]);
  }
}
