import type { Settings } from 'engine/protocol';

/** Works on the sound of one input, block after block. */
export interface SoundFilter {
  update(settings: Settings): void;
  /** Changes the block in place. `sidechain` is the sound of another input, if one was chosen. */
  process(block: Float32Array, sidechain: Float32Array | null): void;
  /** Samples by which the sound comes out later than it went in. */
  readonly latency?: number;
  close?(): void;
}
