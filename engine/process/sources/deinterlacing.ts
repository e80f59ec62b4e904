import type { InputState } from 'engine/protocol';
import type { Deinterlacing } from '../devices/deinterlacer';

/** Blend 2x, Linear 2x and Yadif 2x make a picture of each field. */
const doubleRates = [4, 6, 8];

/** Null leaves interlaced pictures as they are. */
export const readDeinterlacing = (state: InputState): Deinterlacing | null =>
  state.deinterlaceMode > 0
    ? {
        doubleRate: doubleRates.includes(state.deinterlaceMode),
        bottomFirst: state.deinterlaceFieldOrder === 1,
      }
    : null;
