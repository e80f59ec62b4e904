import type { EEncoderFamily } from './encoders';

export enum EFileFormat {
  flv = 'flv',
  mp4 = 'mp4',
  mov = 'mov',
  mkv = 'mkv',
  ts = 'ts',
  m3u8 = 'm3u8',
  mpegts = 'mpegts',
  hls = 'hls',
}

export type OutputMode = 'Simple' | 'Advanced';

/** What the form of the current mode has no row for is missing. Resolutions read "1920x1080". */
export interface StreamingEncoderSettings {
  encoder?: EEncoderFamily;
  preset?: string;
  bitrate: number;
  outputResolution: string;
  encoderOptions?: string;
  rescaleOutput?: boolean;
  /** Not one of those that the settings offer. */
  hasCustomResolution: boolean;
  rateControl?: string;
}

export interface RecordingEncoderSettings {
  path: string;
  format: EFileFormat;
  encoder?: EEncoderFamily;
  outputResolution: string;
  bitrate?: number;
  rateControl?: string;
  isSameAsStream: boolean;
}

export interface ReplayBufferSettings {
  enabled: boolean;
  /** In seconds. */
  time: number;
}

export interface OutputSettingsRecord {
  mode: OutputMode;
  inputResolution: string;
  framerate: { type: string; common: string; integer: number; fracNum: number; fracDen: number };
  streaming: StreamingEncoderSettings;
  recording: RecordingEncoderSettings;
  replayBuffer: ReplayBufferSettings;
}

export type OutputSettingsPatch = {
  [Name in keyof OutputSettingsRecord]?: Partial<OutputSettingsRecord[Name]>;
};
