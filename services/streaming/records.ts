import type { PlatformName } from 'services/platforms/platform-names';
import type { GoLiveSettingsRecord } from 'services/settings/streaming/records';
import type { CanvasDisplay } from 'services/video/canvas-display';
import type { StreamErrorRecord } from './stream-error';

export enum EStreamingState {
  Offline = 'offline',
  Starting = 'starting',
  Live = 'live',
  Ending = 'ending',
  Reconnecting = 'reconnecting',
}

/** `Start` and `Wrote` are never stored. */
export enum ERecordingState {
  Offline = 'offline',
  Starting = 'starting',
  Recording = 'recording',
  Stopping = 'stopping',
  Start = 'start',
  Wrote = 'wrote',
}

/** `Wrote` is never stored. */
export enum EReplayBufferState {
  Running = 'running',
  Stopping = 'stopping',
  Offline = 'offline',
  Saving = 'saving',
  Wrote = 'wrote',
}

export type GoLiveLifecycle =
  'empty' | 'prepopulate' | 'waitForNewSettings' | 'runChecklist' | 'live';

export type ChecklistItem =
  | PlatformName
  | 'applyOptimizedSettings'
  | 'setupMultistream'
  | 'setupDualOutput'
  | 'startVideoTransmission';

export type ChecklistItemState = 'not-started' | 'pending' | 'done' | 'failed';

/** How far going live has come. */
export interface StreamInfo {
  settings: GoLiveSettingsRecord | null;
  lifecycle: GoLiveLifecycle;
  error: StreamErrorRecord | null;
  warning: '' | 'YT_AUTO_START_IS_DISABLED';
  checklist: Record<ChecklistItem, ChecklistItemState>;
  /** The steps of a start are being taken, with a window or without. */
  isUnderWay: boolean;
}

/** Times are ISO 8601 texts. */
export interface StreamingServiceState {
  streamingStatus: EStreamingState;
  /** A lost connection and its return leave it alone. */
  streamingStatusTime: string;
  recordingStatus: ERecordingState;
  recordingStatusTime: string;
  /** Of the recording that runs, or of the last one. */
  recordedCanvas: CanvasDisplay;
  replayBufferStatus: EReplayBufferState;
  replayBufferStatusTime: string;
  /** Items can be shown in the stream only, or in the recording only. */
  selectiveRecording: boolean;
  /** What was asked for last. Whether it is in force, `views.isDualOutputMode` says. */
  dualOutputMode: boolean;
  /** Platforms that are switched on, but have handed out no key for the stream that runs. */
  leftOut: PlatformName[];
  info: StreamInfo;
}

export const createStreamInfo = (): StreamInfo => ({
  settings: null,
  lifecycle: 'empty',
  error: null,
  warning: '',
  isUnderWay: false,
  checklist: {
    applyOptimizedSettings: 'not-started',
    twitch: 'not-started',
    youtube: 'not-started',
    facebook: 'not-started',
    tiktok: 'not-started',
    trovo: 'not-started',
    kick: 'not-started',
    twitter: 'not-started',
    instagram: 'not-started',
    setupMultistream: 'not-started',
    setupDualOutput: 'not-started',
    startVideoTransmission: 'not-started',
  },
});

export function createInitialState(): StreamingServiceState {
  const now = new Date().toISOString();
  return {
    streamingStatus: EStreamingState.Offline,
    streamingStatusTime: now,
    recordingStatus: ERecordingState.Offline,
    recordingStatusTime: now,
    recordedCanvas: 'horizontal',
    replayBufferStatus: EReplayBufferState.Offline,
    replayBufferStatusTime: now,
    selectiveRecording: false,
    dualOutputMode: false,
    leftOut: [],
    info: createStreamInfo(),
  };
}
