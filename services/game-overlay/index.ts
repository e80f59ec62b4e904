import { StatefulService } from 'services/core';

/** Chat and events on top of a game. Nothing is shown there yet. */
export class GameOverlayService extends StatefulService<{ previewMode: boolean }> {
  static override initialState = { previewMode: false };

  toggleOverlay() {}

  setPreviewMode(_previewMode: boolean) {}

  async destroy() {}
}
