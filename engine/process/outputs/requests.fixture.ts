/** Whole requests for the tests of the outputs, which name only what matters to them. */
import type {
  AudioTrackSettings,
  EncoderSettings,
  RecordingStart,
  ReplayStart,
  StreamStart,
} from 'engine/protocol';
import { type Canvas, testCanvas } from './signal.fixture';

export const track: AudioTrackSettings = { track: 1, bitrate: 128, name: '' };

export const encoder = (canvas: Canvas = testCanvas): EncoderSettings => ({
  encoder: 'x264',
  preset: 'veryfast',
  rateControl: 'CBR',
  bitrate: 1000,
  fillsToRate: true,
  crf: 23,
  keyframeSeconds: 1,
  profile: '',
  tune: '',
  options: '',
  width: canvas.width,
  height: canvas.height,
});

export function recordingTo(folder: string, changes: Partial<RecordingStart> = {}): RecordingStart {
  return {
    output: 'recording',
    context: testCanvas.contextId,
    encoderOf: 'recording',
    video: encoder(),
    audio: [track],
    split: null,
    ...changes,
    file: {
      folder,
      nameFormat: '%CCYY-%MM-%DD %hh-%mm-%ss',
      format: 'mp4',
      overwriteIfExists: false,
      withoutSpaces: false,
      ...changes.file,
    },
  };
}

export function replaysTo(folder: string, seconds: number): ReplayStart {
  const { file, video, audio } = recordingTo(folder);
  const common = { context: testCanvas.contextId, encoderOf: 'recording', video, audio } as const;
  return {
    output: 'replay-buffer',
    keeps: 'recording',
    file,
    prefix: 'Clip',
    suffix: '',
    seconds,
    ...common,
  };
}

export function streamTo(server: string, changes: Partial<StreamStart> = {}): StreamStart {
  return {
    output: 'stream',
    stream: 'horizontal',
    context: testCanvas.contextId,
    server,
    key: 'secret-key',
    video: encoder(),
    audio: track,
    delaySeconds: 0,
    keepDelayOnReconnect: false,
    reconnect: { enabled: true, retryDelaySeconds: 0.2, maxRetries: 25 },
    ...changes,
  };
}
