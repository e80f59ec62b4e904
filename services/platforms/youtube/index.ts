import { StatefulService } from 'services/core';

interface YoutubeState {
  streamId: string;
  settings: { broadcastId: string };
}

/** No YouTube account can be linked yet, so there is never a broadcast. */
export class YoutubeService extends StatefulService<YoutubeState> {
  static override initialState: YoutubeState = { streamId: '', settings: { broadcastId: '' } };
}
