import type { EGame } from './games';
import type { EExportStep } from './rendering/export-options';

export { EExportStep, type ExportOptions } from './rendering/export-options';

export enum EHighlighterView {
  CLIPS = 'clips',
  STREAM = 'stream',
  SETTINGS = 'settings',
}

/** YouTube, and the maker's editors, which take videos through the shared storage. */
export enum EUploadPlatform {
  YOUTUBE = 'youtube',
  VANDLE = 'vandle',
  BRISKO = 'brisko',
  CARVEL = 'carvel',
}

export enum EAiDetectionState {
  INITIALIZED = 'initialized',
  IN_PROGRESS = 'detection-in-progress',
  ERROR = 'error',
  FINISHED = 'detection-finished',
  CANCELED_BY_USER = 'detection-canceled-by-user',
}

export enum EOrientation {
  HORIZONTAL = 'horizontal',
  VERTICAL = 'vertical',
}

/** What the detector calls its events. It may report others too. */
export enum EHighlighterInputTypes {
  KILL = 'kill',
  KNOCKED = 'knocked',
  GAME_SEQUENCE = 'game_sequence',
  START_GAME = 'start_game',
  END_GAME = 'end_game',
  VOICE_ACTIVITY = 'voice_activity',
  DEATH = 'death',
  VICTORY = 'victory',
  DEPLOY = 'deploy',
}

/** An event of the game. Times are seconds from the start of the recording. */
export interface AiInput {
  type: string;
  start_time: number;
  end_time?: number;
}

/** Two corners, in pixels of the recording. */
export interface WebcamCoordinates {
  x1: number;
  y1: number;
  x2: number;
  y2: number;
}

export interface AiClipInfo {
  inputs: AiInput[];
  /** From 0 to 1. */
  score: number;
  metadata: { round?: number; webcam_coordinates?: WebcamCoordinates };
}

export interface AiHighlight extends AiClipInfo {
  start_time: number;
  end_time: number;
  input_types: string[];
}

/** How far the detector has come, in its own terms. It gets them back for a second attempt. */
export interface Milestone {
  name: string;
}

export interface ClipStreamPosition {
  orderPosition: number;
  /** Where its content lies in the stream's recording, in seconds. */
  initialStartTime?: number;
  initialEndTime?: number;
}

export type ClipSource = 'ReplayBuffer' | 'Manual' | 'AiClip';

export interface HighlighterClip {
  path: string;
  /** Probed in this run of the studio. */
  loaded: boolean;
  /** It goes into the reel. */
  enabled: boolean;
  startTrim: number;
  endTrim: number;
  /** Its file was unreadable when it was last looked at. */
  deleted: boolean;
  /** There was no file. The clip isn't shown until it is back: its drive can be elsewhere. */
  missing?: boolean;
  source: ClipSource;
  aiInfo?: AiClipInfo;
  globalOrderPosition: number;
  /** By the id of each stream that it belongs to. */
  streamInfo?: Record<string, ClipStreamPosition>;
  scrubSprite?: string;
  duration?: number;
  /** The recording went on after its duration was read. */
  hasGrown?: boolean;
}

export const isAiClip = (clip: HighlighterClip): clip is HighlighterClip & { aiInfo: AiClipInfo } =>
  clip.source === 'AiClip';

/** A film that the user has added only leaves the list, and a clip of other streams only this one. */
export const losesFile = ({ source, streamInfo = {} }: HighlighterClip, streamId?: string) =>
  source !== 'Manual' && !(streamId && Object.keys(streamInfo).length > 1);

/** A file for the library, with its place in the stream's recording. */
export interface NewClip {
  path: string;
  startTime?: number;
  endTime?: number;
}

/** What a detection is started with. */
export interface StreamInformation {
  id: string;
  title?: string;
  game: EGame;
  milestonesPath?: string;
}

export interface HighlightedStream {
  id: string;
  title: string;
  game: EGame;
  /** When the detection began, in ISO 8601. */
  date: string;
  /** Of the recording. */
  path: string;
  state: {
    type: EAiDetectionState;
    /** From 0 to 100. */
    progress: number;
    /** Why it has failed, for the user. */
    reason?: string;
  };
  highlights?: AiHighlight[];
  feedbackLeft?: boolean;
}

export interface RoundDetails {
  round: number;
  inputs: AiInput[];
  duration: number;
  /** From 0 to 5. */
  hypeScore: number;
}

export interface TransitionInfo {
  type: string;
  duration: number;
}

/** An empty path means none. */
interface BookendVideo {
  path: string;
  duration: number | null;
}

export interface VideoInfo {
  intro: BookendVideo;
  outro: BookendVideo;
}

export interface AudioInfo {
  musicEnabled: boolean;
  musicPath: string;
  /** From 0 to 100. */
  musicVolume: number;
}

export interface HighlighterExportInfo {
  exporting: boolean;
  currentFrame: number;
  totalFrames: number;
  step: EExportStep;
  cancelRequested: boolean;
  file: string;
  previewFile: string;
  /** `file` holds a whole reel. */
  exported: boolean;
  /** What that reel, or the one in the making, holds between intro and outro, as it was then. */
  clips: HighlighterClip[];
  /** Clips or settings have changed since that reel, or the one in the making, was begun. */
  outdated: boolean;
  error: string | null;
  fps: number;
  /** Lines: 720 or 1080. */
  resolution: number;
  preset: string;
}

export interface HighlighterUploadInfo {
  platform: EUploadPlatform;
  uploading: boolean;
  uploadedBytes: number;
  totalBytes: number;
  /** For a line that is lost. */
  isWaiting: boolean;
  cancelRequested: boolean;
  /** YouTube's, or that of the share in the storage. */
  videoId: string | null;
  error: boolean;
  /** Why the platform doesn't take the reel, for the user. */
  refusal: string | null;
}

/** A recording that the highlighter's page shall offer to the detector. */
export interface TempRecordingInfo {
  recordingPath: string;
  streamInfo: StreamInformation;
  source: 'after-stream' | 'recordings-tab';
}

export interface HighlighterState {
  /** By path. */
  clips: Record<string, HighlighterClip>;
  transition: TransitionInfo;
  video: VideoInfo;
  audio: AudioInfo;
  export: HighlighterExportInfo;
  uploads: HighlighterUploadInfo[];
  dismissedTutorial: boolean;
  error: string;
  useAiHighlighter: boolean;
  /** As older versions stored the streams. */
  highlightedStreams: HighlightedStream[];
  highlightedStreamsDictionary: Record<string, HighlightedStream>;
  /** From 0 to 100. */
  updaterProgress: number;
  isUpdaterRunning: boolean;
  /** Of the detector: empty without one, "0.0.0" until its first use downloads it. */
  highlighterVersion: string;
  tempRecordingInfo: Partial<TempRecordingInfo>;
}
