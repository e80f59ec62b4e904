import type { CreateSoundSide } from './parts';

/** Stands in until the sound side has landed: there is no sound yet. */
export const createSoundSide: CreateSoundSide = () => ({
  open: () => ({ write() {}, flush() {}, close() {} }),
  setHeard() {},
  apply() {},
  listen: () => () => {},
  devices: async () => ({ inputAudio: [], outputAudio: [] }),
  close() {},
});
