import type { EngineTime } from '../parts';

/** The browser and the engine have only the time of day in common. */
export const toEngineTime = (epochMs: number): EngineTime =>
  performance.now() - (Date.now() - epochMs);
