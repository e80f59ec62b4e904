import { Service } from 'services/core';

/** Helper programs that draw an avatar and watch the game. None is started yet. */
export class StreamAvatarService extends Service {
  stopAvatarProcess() {}

  stopVisionProcess() {}
}
