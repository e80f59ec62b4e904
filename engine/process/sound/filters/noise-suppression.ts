import type { Settings } from 'engine/protocol';
import { toNumber } from '../../setting-values';
import { blockLength, channels, toMultiplier } from '../samples';
import type { SoundFilter } from './filter';

/** What the WebAssembly module exports, as far as it is used here. */
interface Suppressor {
  HEAPF32: Float32Array;
  _malloc(bytes: number): number;
  _free(pointer: number): void;
  _rnnoise_create(model: number): number;
  _rnnoise_destroy(state: number): void;
  _rnnoise_process_frame(state: number, output: number, input: number): number;
}

const frameLength = 480;
/** It works on samples of 16 bits. */
const scale = 32_768;

let suppressor: Suppressor | null = null;
let loading: Promise<void> | null = null;

const load = () => {
  loading ??= import('@echogarden/rnnoise-wasm').then(async module => {
    suppressor = (await module.default()) as Suppressor;
  });
  return loading;
};

/** The frames of one channel. They come back a frame later than they went in. */
class Channel {
  private state: number;
  private buffer: number;
  private original = new Float32Array(frameLength);

  constructor(private module: Suppressor) {
    this.state = module._rnnoise_create(0);
    this.buffer = module._malloc(frameLength * Float32Array.BYTES_PER_ELEMENT);
  }

  /** Leaves as much of the noise as `rest` says. */
  process(frame: Float32Array, rest: number) {
    const { module, buffer, original } = this;
    const start = buffer / Float32Array.BYTES_PER_ELEMENT;
    let memory = module.HEAPF32;
    for (let index = 0; index < frameLength; index++) memory[start + index] = frame[index] * scale;
    module._rnnoise_process_frame(this.state, buffer, buffer);
    memory = module.HEAPF32;
    for (let index = 0; index < frameLength; index++) {
      const clean = memory[start + index] / scale;
      const before = original[index];
      original[index] = frame[index];
      frame[index] = clean + (before - clean) * rest;
    }
  }

  close() {
    this.module._rnnoise_destroy(this.state);
    this.module._free(this.buffer);
  }
}

/** Keeps speech and takes away what else a microphone hears. */
export class NoiseSuppression implements SoundFilter {
  /** A frame in the suppressor, and one that fills up while blocks of another length arrive. */
  readonly latency = 2 * frameLength;

  private rest = 0;
  private channels: Channel[] = [];
  private frames = Array.from({ length: channels }, () => new Float32Array(frameLength));
  private filled = 0;
  private ready = new Float32Array((blockLength + 2 * frameLength) * channels);
  /** As much silence first as a block can need beyond the frames that it completes. */
  private readyLength = frameLength;

  constructor() {
    load().catch(error => console.error(`Noise suppression is not available: ${error}`));
  }

  update(settings: Settings) {
    this.rest = toMultiplier(toNumber(settings.suppress_level, -60, 0, -30));
  }

  process(block: Float32Array) {
    if (suppressor && this.channels.length === 0) {
      const module = suppressor;
      this.channels = this.frames.map(() => new Channel(module));
    }
    const length = block.length / channels;
    for (let index = 0; index < length; index++) {
      for (const [channel, frame] of this.frames.entries()) {
        frame[this.filled] = block[index * channels + channel];
      }
      this.filled++;
      if (this.filled === frameLength) this.finishFrame();
    }
    block.set(this.ready.subarray(0, block.length));
    this.ready.copyWithin(0, block.length, this.readyLength * channels);
    this.readyLength -= length;
  }

  close() {
    for (const channel of this.channels) channel.close();
    this.channels = [];
  }

  private finishFrame() {
    for (const [channel, frame] of this.frames.entries()) {
      this.channels[channel]?.process(frame, this.rest);
      for (let index = 0; index < frameLength; index++) {
        this.ready[(this.readyLength + index) * channels + channel] = frame[index];
      }
    }
    this.readyLength += frameLength;
    this.filled = 0;
  }
}
