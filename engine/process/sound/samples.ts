import type { EngineTime } from 'engine/process/parts';

/** Everything here is interleaved stereo at this rate, counted on the engine's clock. */
export const samplesPerMs = 48;
export const channels = 2;
/** Of one sample in both channels. */
export const sampleBytes = channels * Float32Array.BYTES_PER_ELEMENT;
export const blockLength = 1024;
export const blockMs = blockLength / samplesPerMs;

/** Number of the sample that is heard at that time. */
export const positionOf = (time: EngineTime) => Math.round(time * samplesPerMs);

export const toMultiplier = (decibels: number) => 10 ** (decibels / 20);

/** Stands for silence wherever levels are told. */
export const silence = -65_535;

export const toDecibels = (amplitude: number) =>
  amplitude > 0 ? 20 * Math.log10(amplitude) : silence;
