import { ViewHandler } from 'services/core';
import { getLocalFileAddress } from 'shell/client/files';
import { EGame } from './games';
import {
  EAiDetectionState,
  EExportStep,
  type EUploadPlatform,
  type HighlighterClip,
  type HighlighterState,
  type HighlighterUploadInfo,
} from './models';
import { AVAILABLE_TRANSITIONS } from './rendering/transitions';

export const createDefaultState = (): HighlighterState => ({
  clips: {},
  transition: { type: 'fade', duration: 1 },
  video: { intro: { path: '', duration: null }, outro: { path: '', duration: null } },
  audio: { musicEnabled: false, musicPath: '', musicVolume: 50 },
  export: {
    exporting: false,
    currentFrame: 0,
    totalFrames: 0,
    step: EExportStep.AudioMix,
    cancelRequested: false,
    // The worker fills these in: no page knows the folders.
    file: '',
    previewFile: '',
    exported: false,
    clips: [],
    outdated: false,
    error: null,
    fps: 30,
    resolution: 1080,
    preset: 'medium',
  },
  uploads: [],
  dismissedTutorial: false,
  error: '',
  useAiHighlighter: false,
  highlightedStreams: [],
  highlightedStreamsDictionary: {},
  updaterProgress: 0,
  isUpdaterRunning: false,
  highlighterVersion: '',
  tempRecordingInfo: {},
});

/** What outlasts a restart, over the defaults. */
export const toLastingState = (state: HighlighterState): HighlighterState => ({
  ...createDefaultState(),
  clips: state.clips,
  highlightedStreams: state.highlightedStreams,
  highlightedStreamsDictionary: state.highlightedStreamsDictionary,
  video: state.video,
  audio: state.audio,
  transition: state.transition,
  useAiHighlighter: state.useAiHighlighter,
  highlighterVersion: state.highlighterVersion,
});

export const createUploadInfo = (platform: EUploadPlatform): HighlighterUploadInfo => ({
  platform,
  uploading: false,
  uploadedBytes: 0,
  totalBytes: 0,
  isWaiting: false,
  cancelRequested: false,
  videoId: null,
  error: false,
  refusal: null,
});

/** Without a stream, every clip does. */
export const belongsTo = (streamId?: string) => (clip: HighlighterClip) =>
  !streamId || Boolean(clip.streamInfo?.[streamId]);

export class HighlighterViews extends ViewHandler<HighlighterState> {
  get clips() {
    return Object.values(this.state.clips);
  }

  get clipsDictionary() {
    return this.state.clips;
  }

  get useAiHighlighter() {
    return this.state.useAiHighlighter;
  }

  get highlightedStreams() {
    return Object.values(this.state.highlightedStreamsDictionary);
  }

  /** All but those whose clips are missing. */
  get shownStreams() {
    const idsOf = (clips: HighlighterClip[]) =>
      new Set(clips.flatMap(clip => Object.keys(clip.streamInfo ?? {})));
    const [all, there] = [idsOf(this.clips), idsOf(this.getClips())];
    return this.highlightedStreams.filter(
      ({ id, state }) =>
        there.has(id) || !all.has(id) || state.type === EAiDetectionState.IN_PROGRESS,
    );
  }

  get highlightedStreamsDictionary() {
    return this.state.highlightedStreamsDictionary;
  }

  get loaded() {
    return this.clips.every(clip => clip.loaded);
  }

  get loadedCount() {
    return this.clips.filter(clip => clip.loaded).length;
  }

  get exportInfo() {
    return this.state.export;
  }

  get uploadInfo() {
    return this.state.uploads;
  }

  get transition() {
    return this.state.transition;
  }

  get audio() {
    return this.state.audio;
  }

  get video() {
    return this.state.video;
  }

  get transitionDuration() {
    return this.transition.type === 'None' ? 0 : this.transition.duration;
  }

  get availableTransitions() {
    return AVAILABLE_TRANSITIONS;
  }

  get dismissedTutorial() {
    return this.state.dismissedTutorial;
  }

  get error() {
    return this.state.error;
  }

  get highlighterVersion() {
    return this.state.highlighterVersion;
  }

  get isUpdaterRunning() {
    return this.state.isUpdaterRunning;
  }

  get updaterProgress() {
    return this.state.updaterProgress;
  }

  get tempRecordingInfo() {
    return this.state.tempRecordingInfo;
  }

  /** Of one stream, or all, that had a file when they were last looked at. */
  getClips(streamId?: string) {
    return this.clips.filter(clip => !clip.missing && belongsTo(streamId)(clip));
  }

  getGameByStreamId(streamId?: string): EGame {
    const game = streamId && this.highlightedStreamsDictionary[streamId]?.game;
    return game && Object.values<string>(EGame).includes(game.toLowerCase()) ? game : EGame.UNSET;
  }

  getUploadInfo(platform: EUploadPlatform) {
    return this.uploadInfo.find(upload => upload.platform === platform);
  }

  /** A new one at each call, so that a file that has changed is loaded again. */
  getCacheBustingUrl(filePath: string) {
    return `${getLocalFileAddress(filePath)}?time=${Date.now()}`;
  }
}
