/**
 * What the rooms of the engine process know of each other: the pictures side (sources, compositor,
 * previews), the sound side (decoding, filters, mixer, meters) and the outputs.
 */
import type { ContextState, InputState, RenderingMode, Report } from 'engine/protocol';

/** Sends a report to the binding. */
export type Tell = (report: Report) => void;

/** Milliseconds on the engine's one clock, `performance.now()`. Pictures and sound both use it. */
export type EngineTime = number;

/** A composed picture of one canvas. */
export interface ComposedPicture {
  context: ContextState;
  /** The virtual camera's picture goes to nothing else. */
  mode: RenderingMode | 'camera';
  time: EngineTime;
  width: number;
  height: number;
  /** Planar 4:2:0, BT.709, limited range. */
  i420: Uint8Array;
  /**
   * Both lie in memory that all threads share. The picture stays as it is during the call that hands it over,
   * and for as long as this counts somebody who still reads it.
   */
  readers: Int32Array;
}

/** The pictures side asks for nothing that nobody needs. */
export interface PictureConsumer {
  /** True while an output needs this canvas in this mode. */
  wants(contextId: number, mode: RenderingMode): boolean;
  /** True once an output has a first picture of this canvas: while its encoder loads, none is missing. */
  misses(contextId: number): boolean;
  onPicture(picture: ComposedPicture): void;
}

/** Where a source that has sound (a media file, a device, a web page) delivers it. */
export interface SoundSink {
  /** Interleaved stereo, 48 kHz, to be heard from `time` on. Late samples are left out. */
  write(samples: Float32Array, time: EngineTime): void;
  /** Forgets what would be heard from that time on: a seek, a restart, a stop. Without one, everything. */
  flush(time?: EngineTime): void;
  /** What was delivered is still heard. */
  close(): void;
}

/** 1,024 interleaved stereo samples a track in use, by track number 1 to 6. */
export type MixedTracks = Map<number, Float32Array>;

/** Inputs that are heard, but not everywhere. */
export type KeptOut = Record<'stream' | 'recording', ReadonlySet<number>>;

/** From 0 to 1. Inputs that aren't listed are there in full. */
export type Shares = ReadonlyMap<number, number>;

export interface MixedBlock {
  time: EngineTime;
  tracks: MixedTracks;
  /** What the recording hears in their place, while something is kept out of it or of the stream. */
  recordingTracks?: MixedTracks;
}

/** What the pictures side needs of the sound side. */
export interface SoundInputs {
  /** For inputs, and for a stinger transition, whose sound is always heard. */
  open(handle: number): SoundSink;
  /** For somebody whom the user talks to: it is monitored as it arrives. */
  openConversation(handle: number): SoundSink;
  /**
   * Inputs that a visible item of the program shows, at any depth; kept current by the pictures side.
   * While a transition runs, some are there in part. It counts for the sound from that time on.
   */
  setHeard(handles: ReadonlySet<number>, keptOut: KeptOut, shares: Shares, time: EngineTime): void;
  /** Keeps an input's device open and hands on its sound, until the returned function is called. */
  tap(handle: number, listener: (samples: Float32Array) => void): () => void;
}

export type SoundConsumer = (block: MixedBlock) => void;

/** What the outputs add to the figures that the pictures side reports. */
export interface OutputFigures {
  droppedFrames: number;
  droppedPercentage: number;
  /** Kilobits a second. */
  bandwidth: number;
  /** Pictures encoded for each canvas, by `contextId`. */
  encodedFrames: ReadonlyMap<number, number>;
  /** Pictures that no encoder could take in time; those that were never composed come on top. */
  skippedFrames: ReadonlyMap<number, number>;
}

/** An audio input without a picture (a microphone, the desktop's sound) is the sound side's own. */
export const isSoundOnly = (input: InputState) => input.type.startsWith('wasapi_');
