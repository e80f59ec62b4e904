import { Inject, ViewHandler } from 'services/core';
import type { StreamSettingsService } from 'services/settings/streaming';
import {
  ERecordingState,
  EReplayBufferState,
  EStreamingState,
  type StreamingServiceState,
} from './records';

/** What the outputs do, and how far going live has come. */
export class OutputStatesView<State> extends ViewHandler<State> {
  @Inject() protected streamSettingsService!: StreamSettingsService;

  /** A view with a state of its own says where that of the service is. */
  get streamingState() {
    return this.state as StreamingServiceState;
  }

  get streamingStatus() {
    return this.streamingState.streamingStatus;
  }

  get replayBufferStatus() {
    return this.streamingState.replayBufferStatus;
  }

  get selectiveRecording() {
    return this.streamingState.selectiveRecording;
  }

  get isStreaming() {
    return this.streamingState.streamingStatus !== EStreamingState.Offline;
  }

  get isRecording() {
    return this.streamingState.recordingStatus !== ERecordingState.Offline;
  }

  get isReplayBufferActive() {
    return this.streamingState.replayBufferStatus !== EReplayBufferState.Offline;
  }

  /** The replay buffer doesn't count. */
  get isIdle() {
    return !this.isStreaming && !this.isRecording;
  }

  /** What is heard here is sent or kept. */
  get isAnyOutputActive() {
    return !this.isIdle || this.isReplayBufferActive;
  }

  get isMidStreamMode() {
    return this.isStreaming;
  }

  get isHorizontalStreaming() {
    return this.isStreaming;
  }

  get isVerticalStreaming() {
    return this.isStreaming;
  }

  /** A recording has one of the canvases. */
  get isHorizontalRecording() {
    return this.isRecording && this.streamingState.recordedCanvas === 'horizontal';
  }

  get isVerticalRecording() {
    return this.isRecording && this.streamingState.recordedCanvas === 'vertical';
  }

  get delayEnabled() {
    return this.streamSettingsService.views.settings.delayEnable;
  }

  get delaySeconds() {
    return this.streamSettingsService.views.settings.delaySec;
  }

  get leftOut() {
    return this.streamingState.leftOut;
  }

  get info() {
    return this.streamingState.info;
  }

  get error() {
    return this.info.error;
  }

  get warning() {
    return this.info.warning;
  }

  get lifecycle() {
    return this.info.lifecycle;
  }

  get checklist() {
    return this.info.checklist;
  }

  /** Nobody sees it yet: the checklist of its start is still being worked through. */
  get isGoingLive() {
    const { streamingStatus: status } = this.streamingState;
    const isBeforeStream =
      status === EStreamingState.Offline || status === EStreamingState.Starting;
    return this.info.isUnderWay && this.lifecycle === 'runChecklist' && isBeforeStream;
  }

  get isLoading() {
    return !this.error && (this.lifecycle === 'empty' || this.lifecycle === 'prepopulate');
  }

  hasFailedChecks() {
    return Object.values(this.checklist).includes('failed');
  }

  hasPendingChecks() {
    return Object.values(this.checklist).includes('pending');
  }
}
