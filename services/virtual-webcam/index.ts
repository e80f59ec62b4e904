import { StatefulService } from 'services/core';

/** The program as a camera for other applications. It can't be started yet. */
export class VirtualWebcamService extends StatefulService<{ running: boolean }> {
  static override initialState = { running: false };

  start() {}

  stop() {}
}
