import { StatefulService } from 'services/core';

interface YoutubeState {
  streamId: string;
  /** False when YouTube has said that the account may not stream. */
  liveStreamingEnabled: boolean;
  settings: { broadcastId: string };
}

/** No YouTube account can be linked yet, so there is never a broadcast. */
export class YoutubeService extends StatefulService<YoutubeState> {
  static override initialState: YoutubeState = {
    streamId: '',
    liveStreamingEnabled: true,
    settings: { broadcastId: '' },
  };

  /** Without an account there is nothing to enable, and nothing to fetch. */
  openYoutubeEnable() {}

  async prepopulateInfo() {}
}
