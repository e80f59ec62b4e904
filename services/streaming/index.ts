import { Subject } from 'rxjs';
import { StatefulService, ViewHandler } from 'services/core';

export enum EStreamingState {
  Offline = 'offline',
  Starting = 'starting',
  Live = 'live',
  Ending = 'ending',
  Reconnecting = 'reconnecting',
}

interface StreamingServiceState {
  streamingStatus: EStreamingState;
}

class StreamInfoView extends ViewHandler<StreamingServiceState> {
  get isStreaming() {
    return this.state.streamingStatus !== EStreamingState.Offline;
  }

  get isMidStreamMode() {
    return this.isStreaming;
  }
}

/** The state of the stream. It can't be started yet. */
export class StreamingService extends StatefulService<StreamingServiceState> {
  static override initialState: StreamingServiceState = {
    streamingStatus: EStreamingState.Offline,
  };

  streamingStatusChange = new Subject<EStreamingState>();

  get isIdle() {
    return !this.views.isStreaming;
  }

  override get views() {
    return new StreamInfoView(this.state);
  }
}
