import { Service } from 'services/core';

/** Scene collections as archives for other users. None can be written yet. */
export class OverlaysPersistenceService extends Service {
  async saveOverlay(_path: string) {
    throw new Error("Overlay files can't be exported yet");
  }
}
