import { type VideoContext, VideoFactory } from 'obs-api';
import { ReplaySubject } from 'rxjs';
import { Inject, mutation, StatefulService } from 'services/core';
import type { DualOutputService } from 'services/dual-output';
import type { SettingsService } from 'services/settings';
import type { CanvasDisplay } from 'services/video/canvas-display';
import { isDeepEqual } from 'util/deep-equal';
import { getChangedParams, withoutGaps } from 'util/records';
import {
  ESettingsVideoProperties,
  formatVideoInfo,
  invalidFps,
  type VideoInfo,
  verticalDisplayData,
} from './video-info';

export {
  ESettingsVideoProperties,
  invalidFps,
  type VideoInfo,
  verticalDisplayData,
} from './video-info';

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

const getSizes = ({ baseWidth, baseHeight, outputWidth, outputHeight }: VideoInfo) => ({
  baseWidth,
  baseHeight,
  outputWidth,
  outputHeight,
});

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
  private syncsAfterWrite = false;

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

  formatVideoSettings(display: CanvasDisplay = 'horizontal', typeStrings = false) {
    const { videoSettings } = this.dualOutputService.state;
    const video = this.state[display] ?? videoSettings[display] ?? videoSettings.vertical;
    return formatVideoInfo(video, typeStrings);
  }

  /** Makes the canvas, with the settings it had in the last run. Nothing when it is there already. */
  establishVideoContext(display: CanvasDisplay = 'horizontal'): true | undefined {
    if (this.contexts[display]) return undefined;
    this.contexts[display] = VideoFactory.create();
    this.migrateSettings(display);
    if (display === 'vertical') {
      this.syncFPSSettings();
      this.noteDualOutput();
    }
    this.writeContexts();
    return true;
  }

  /** What lies on the vertical canvas counts while dual output is on, or while an output runs there. */
  noteDualOutput() {
    const { vertical } = this.contexts;
    if (vertical) vertical.isShown = this.dualOutputService.state.dualOutputMode;
  }

  validateVideoContext(display: CanvasDisplay = 'vertical') {
    this.establishVideoContext(display);
  }

  /** Fills the state of a new canvas: from the last run, and else from the engine's own settings. */
  migrateSettings(display: CanvasDisplay = 'horizontal') {
    const context = this.contexts[display];
    if (!context) return;
    const video = { ...context.video, ...this.dualOutputService.state.videoSettings[display] };
    this.SET_VIDEO_CONTEXT(display, video);
    this.dualOutputService.setVideoSetting(video, display);
    if (invalidFps(video.fpsNum, video.fpsDen)) this.createDefaultFps(display);
  }

  /** The horizontal canvas takes over what the engine has in its category "Video". */
  loadLegacySettings() {
    const video = this.contexts.horizontal?.legacySettings;
    if (!video) return;
    this.setSettings(video);
    if (invalidFps(video.fpsNum, video.fpsDen)) this.createDefaultFps();
    this.writeContexts();
  }

  /** Both canvases take over what auto-configuration has found; the vertical one keeps its sizes. */
  migrateAutoConfigSettings() {
    this.loadLegacySettings();
    const { horizontal, vertical } = this.state;
    if (vertical) this.setSettings({ ...horizontal, ...getSizes(vertical) }, 'vertical');
  }

  /** Puts the sizes of the horizontal canvas back into the category "Video", where others were saved. */
  confirmVideoSettingDimensions() {
    const sizes = this.formatVideoSettings('horizontal');
    for (const size of ['baseRes', 'outputRes'] as const) {
      const name = ESettingsVideoProperties[size];
      if (this.settingsService.views.values.Video[name] === sizes[size]) continue;
      this.settingsService.setSettingValue('Video', name, sizes[size]);
    }
  }

  /**
   * The state and the engine's settings follow at once, the picture a little later. A canvas that isn't
   * there yet gets the settings when it is made.
   */
  setSettings(patch: Partial<VideoInfo>, display: CanvasDisplay = 'horizontal') {
    this.change(patch, display);
    if (display === 'horizontal') {
      this.syncFPSSettingsInState();
      if (this.contexts.horizontal) this.contexts.horizontal.legacySettings = patch;
      this.refreshCategories();
    }
    this.updateObsSettings(display);
  }

  updateVideoSettings(patch: Partial<VideoInfo>, display: CanvasDisplay = 'horizontal') {
    this.setSettings(patch, display);
  }

  setVideoSetting(
    key: keyof VideoInfo,
    value: number,
    display: CanvasDisplay = 'horizontal',
    shouldSyncFPS = false,
  ) {
    this.setSettings({ [key]: value }, display);
    this.updateObsSettings(display, shouldSyncFPS);
  }

  setVideoSettings(
    display: CanvasDisplay = 'horizontal',
    settings: { key: keyof VideoInfo; value: number }[] = [],
  ) {
    this.setSettings(Object.fromEntries(settings.map(({ key, value }) => [key, value])), display);
    this.updateObsSettings(display, true);
  }

  createDefaultFps(display: CanvasDisplay = 'horizontal') {
    this.setSettings({ fpsNum: 30, fpsDen: 1 }, display);
  }

  /** Has the state written to the engine once no more changes follow: of both canvases, so that none is lost. */
  updateObsSettings(_display: CanvasDisplay = 'horizontal', shouldSyncFPS = false) {
    this.syncsAfterWrite ||= shouldSyncFPS;
    clearTimeout(this.writeTimer);
    this.writeTimer = setTimeout(() => this.writeContexts(), writeDelay);
  }

  /** Gives the vertical canvas the rate and scaling of the horizontal one. True when they differed. */
  syncFPSSettings(updateContexts = false): boolean {
    const hasChanged = this.syncFPSSettingsInState();
    if (hasChanged || updateContexts) this.writeContext('vertical');
    return hasChanged;
  }

  /** For what must not be drawn on canvases as they were before. */
  writeContexts() {
    clearTimeout(this.writeTimer);
    for (const display of displays) this.writeContext(display);
    if (this.syncsAfterWrite) this.syncFPSSettings();
    this.syncsAfterWrite = false;
    this.refreshCategories();
  }

  shutdown() {
    this.writeContexts();
    for (const display of displays) {
      this.contexts[display]?.destroy();
      this.contexts[display] = null;
      this.SET_VIDEO_CONTEXT(display, null);
    }
  }

  private syncFPSSettingsInState(): boolean {
    const vertical = this.state.vertical ?? this.dualOutputService.state.videoSettings.vertical;
    const changes = getChangedParams(vertical, getShared(this.state.horizontal ?? {}));
    if (Object.keys(changes).length === 0) return false;
    this.change(changes, 'vertical');
    return true;
  }

  private change(patch: Partial<VideoInfo>, display: CanvasDisplay) {
    if (this.state[display]) this.SET_SETTINGS(patch, display);
    this.dualOutputService.setVideoSetting(patch, display);
  }

  private writeContext(display: CanvasDisplay) {
    const context = this.contexts[display];
    const video = this.state[display];
    if (!context || !video) return;
    context.video = video;
    // The engine leaves out what no canvas can have.
    if (!isDeepEqual(context.video, video)) this.change(context.video, display);
    context.legacySettings = context.video;
  }

  /** The engine shows the horizontal canvas among its own settings. */
  private refreshCategories() {
    this.settingsService.refreshVideoSettings();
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
