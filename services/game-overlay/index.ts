import { Service } from 'services/core';

/** Chat and events on top of a game. Nothing is shown there yet. */
export class GameOverlayService extends Service {
  async destroy() {}
}
