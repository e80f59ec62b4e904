import { Global } from 'obs-api';
import { Subject } from 'rxjs';
import { mutation, StatefulService, ViewHandler } from 'services/core';
import type { PlatformName } from 'services/platforms';

export enum EStreamingState {
  Offline = 'offline',
  Starting = 'starting',
  Live = 'live',
  Ending = 'ending',
  Reconnecting = 'reconnecting',
}

interface StreamingServiceState {
  streamingStatus: EStreamingState;
  selectiveRecording: boolean;
  dualOutputMode: boolean;
}

class StreamInfoView extends ViewHandler<StreamingServiceState> {
  get isStreaming() {
    return this.state.streamingStatus !== EStreamingState.Offline;
  }

  /** None while nobody can log in. */
  get linkedPlatforms(): PlatformName[] {
    return [];
  }

  get isMidStreamMode() {
    return this.isStreaming;
  }
}

/** The state of the outputs. None can be started yet. */
export class StreamingService extends StatefulService<StreamingServiceState> {
  static override initialState: StreamingServiceState = {
    streamingStatus: EStreamingState.Offline,
    selectiveRecording: false,
    dualOutputMode: false,
  };

  streamingStatusChange = new Subject<EStreamingState>();
  /** With the path of each replay that is saved. */
  replayBufferFileWrite = new Subject<string>();

  get isIdle() {
    return !this.views.isStreaming;
  }

  override get views() {
    return new StreamInfoView(this.state);
  }

  get isStreaming() {
    return this.views.isStreaming;
  }

  get isRecording() {
    return false;
  }

  get isReplayBufferActive() {
    return false;
  }

  async toggleStreaming() {}

  toggleRecording() {}

  saveReplay() {}

  splitFile() {}

  setSelectiveRecording(enabled: boolean) {
    if (this.isStreaming) return;
    this.SET_SELECTIVE_RECORDING(enabled);
    Global.multipleRendering = enabled;
  }

  setDualOutputMode(enabled: boolean) {
    if (!this.isStreaming) this.SET_DUAL_OUTPUT_MODE(enabled);
  }

  @mutation()
  private SET_SELECTIVE_RECORDING(enabled: boolean) {
    this.state.selectiveRecording = enabled;
  }

  @mutation()
  private SET_DUAL_OUTPUT_MODE(enabled: boolean) {
    this.state.dualOutputMode = enabled;
  }
}
