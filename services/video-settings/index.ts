import { type VideoContext, VideoFactory } from 'obs-api';
import { ReplaySubject } from 'rxjs';
import { Inject, mutation, StatefulService } from 'services/core';
import type { DualOutputService } from 'services/dual-output';
import type { SettingsService } from 'services/settings';
import type { CanvasDisplay } from 'services/video/canvas-display';
import { isDeepEqual } from 'util/deep-equal';
import { withoutGaps } from 'util/records';
import { formatVideoInfo, invalidFps, type VideoInfo, verticalDisplayData } from './video-info';

export { invalidFps, type VideoInfo, verticalDisplayData } from './video-info';

/** A canvas that isn't used has none. */
type VideoSettingsState = Record<CanvasDisplay, VideoInfo | null>;

const displays: CanvasDisplay[] = ['horizontal', 'vertical'];

/** The size that counts before a canvas has its settings. */
const firstSizes = {
  horizontal: { baseWidth: 1920, baseHeight: 1080 },
  vertical: verticalDisplayData,
};

/** While a resolution is typed, the engine waits for the last digit. */
const writeDelay = 200;

/** What the vertical canvas takes over from the horizontal one. */
const getShared = ({ scaleType, fpsType, fpsNum, fpsDen }: Partial<VideoInfo>) =>
  withoutGaps({ scaleType, fpsType, fpsNum, fpsDen });

/**
 * The size, frame rate and scaling of the two canvases. Each is a context of the engine, into which
 * the canvas's items are drawn.
 */
export class VideoSettingsService extends StatefulService<VideoSettingsState> {
  static override initialState: VideoSettingsState = { horizontal: null, vertical: null };

  @Inject() private dualOutputService!: DualOutputService;
  @Inject() private settingsService!: SettingsService;

  /** Worker only. */
  contexts: Record<CanvasDisplay, VideoContext | null> = { horizontal: null, vertical: null };

  /** Emits once the canvases of the last run are there, also to who comes later. */
  establishedContext = new ReplaySubject<void>(1);

  private writeTimer: NodeJS.Timeout | undefined;

  override init() {
    this.establishVideoContext('horizontal');
    const { activeDisplays } = this.dualOutputService.state.videoSettings;
    if (activeDisplays.vertical) this.establishVideoContext('vertical');
    this.establishedContext.next();
  }

  get baseResolutions() {
    const getSize = (display: CanvasDisplay) => {
      const { baseWidth, baseHeight } = this.state[display] ?? firstSizes[display];
      return { baseWidth, baseHeight };
    };
    return { horizontal: getSize('horizontal'), vertical: getSize('vertical') };
  }

  get baseResolution() {
    return this.baseResolutions.horizontal;
  }

  get baseWidth() {
    return this.baseResolution.baseWidth;
  }

  get baseHeight() {
    return this.baseResolution.baseHeight;
  }

  get outputResolutions() {
    const getSize = (display: CanvasDisplay) => ({
      outputWidth: this.state[display]?.outputWidth,
      outputHeight: this.state[display]?.outputHeight,
    });
    return { horizontal: getSize('horizontal'), vertical: getSize('vertical') };
  }

  /** As forms show them. */
  get values() {
    return {
      horizontal: this.formatVideoSettings('horizontal'),
      vertical: this.formatVideoSettings('vertical'),
    };
  }

  formatVideoSettings(display: CanvasDisplay = 'horizontal', withNames = false) {
    const { videoSettings } = this.dualOutputService.state;
    const video = this.state[display] ?? videoSettings[display] ?? videoSettings.vertical;
    return formatVideoInfo(video, withNames);
  }

  /** Makes the canvas, with the settings it had in the last run, unless it is there already. */
  establishVideoContext(display: CanvasDisplay = 'horizontal') {
    if (this.contexts[display]) return;
    const context = VideoFactory.create();
    this.contexts[display] = context;
    const video: VideoInfo = {
      ...context.video,
      ...this.dualOutputService.state.videoSettings[display],
      ...(display === 'vertical' && getShared(this.state.horizontal ?? {})),
    };
    if (invalidFps(video.fpsNum, video.fpsDen)) Object.assign(video, { fpsNum: 30, fpsDen: 1 });
    this.SET_VIDEO_CONTEXT(display, video);
    this.dualOutputService.setVideoSetting(video, display);
    this.writeContexts();
  }

  validateVideoContext(display: CanvasDisplay = 'vertical') {
    this.establishVideoContext(display);
  }

  /** A canvas that isn't there yet gets the settings when it is made. */
  setSettings(patch: Partial<VideoInfo>, display: CanvasDisplay = 'horizontal') {
    this.change(patch, display);
    const shared = getShared(patch);
    if (display === 'horizontal' && Object.keys(shared).length > 0) this.change(shared, 'vertical');
    clearTimeout(this.writeTimer);
    this.writeTimer = setTimeout(() => this.writeContexts(), writeDelay);
  }

  shutdown() {
    clearTimeout(this.writeTimer);
    this.writeContexts();
    for (const display of displays) {
      this.contexts[display]?.destroy();
      this.contexts[display] = null;
      this.SET_VIDEO_CONTEXT(display, null);
    }
  }

  private change(patch: Partial<VideoInfo>, display: CanvasDisplay) {
    if (this.state[display]) this.SET_SETTINGS(patch, display);
    this.dualOutputService.setVideoSetting(patch, display);
  }

  private writeContexts() {
    for (const display of displays) {
      const context = this.contexts[display];
      const video = this.state[display];
      if (!context || !video) continue;
      context.video = video;
      context.legacySettings = video;
      // The engine leaves out what no canvas can have.
      if (!isDeepEqual(context.video, video)) this.change(context.video, display);
    }
    // The engine shows the horizontal canvas among its own settings.
    this.settingsService.loadSettingsIntoStore(['Video', 'Output']);
  }

  @mutation()
  private SET_VIDEO_CONTEXT(display: CanvasDisplay, video: VideoInfo | null) {
    this.state[display] = video;
  }

  @mutation()
  private SET_SETTINGS(patch: Partial<VideoInfo>, display: CanvasDisplay) {
    Object.assign(this.state[display]!, patch);
  }
}
