import { InitAfter, Inject, mutation, PersistentStatefulService } from 'services/core';
import type { ScenesService } from 'services/scenes';
import type { CanvasDisplay } from 'services/video/canvas-display';
import { type VideoInfo, verticalDisplayData } from 'services/video-settings/video-info';
import { DualOutputViews } from './dual-output-views';

export type { SceneNodeMap } from './dual-output-views';

export interface DualOutputState {
  dualOutputMode: boolean;
  /** Also what the canvases start with in the next run. */
  videoSettings: {
    horizontal: VideoInfo | null;
    vertical: VideoInfo;
    activeDisplays: Record<CanvasDisplay, boolean>;
  };
  /** The canvases to record. */
  recording: CanvasDisplay[];
  /** A scene or a collection is being prepared; its canvases stay hidden so long. */
  isLoading: boolean;
}

/** The second, vertical canvas beside the main one. */
@InitAfter('ScenesService')
export class DualOutputService extends PersistentStatefulService<DualOutputState> {
  static override defaultState: DualOutputState = {
    dualOutputMode: false,
    videoSettings: {
      horizontal: null,
      vertical: verticalDisplayData,
      activeDisplays: { horizontal: true, vertical: false },
    },
    recording: ['horizontal'],
    isLoading: false,
  };

  @Inject() private scenesService!: ScenesService;

  override get views() {
    return new DualOutputViews(this.state);
  }

  override init() {
    super.init();
    this.scenesService.sceneSwitched.subscribe(() => {
      if (this.state.isLoading) this.setIsLoading(false);
    });
  }

  /** Shows or hides a canvas in the editor. */
  toggleDisplay(status: boolean, display: CanvasDisplay) {
    this.SET_DISPLAY_ACTIVE(status, display);
  }

  setVideoSetting(patch: Partial<VideoInfo>, display: CanvasDisplay = 'vertical') {
    this.SET_VIDEO_SETTING(patch, display);
  }

  /** Only a user who is logged in can switch the mode, and nobody can log in yet. */
  async setDualOutputModeIfPossible(
    _status = true,
    _skipShowVideoSettings = false,
    _showGoLiveWindow = false,
  ) {}

  setIsLoading(status: boolean) {
    this.SET_IS_LOADING(status);
  }

  @mutation()
  private SET_DISPLAY_ACTIVE(status: boolean, display: CanvasDisplay) {
    this.state.videoSettings.activeDisplays[display] = status;
  }

  @mutation()
  private SET_VIDEO_SETTING(patch: Partial<VideoInfo>, display: CanvasDisplay) {
    const { videoSettings } = this.state;
    videoSettings[display] = { ...videoSettings[display], ...patch } as VideoInfo;
  }

  @mutation()
  private SET_IS_LOADING(status: boolean) {
    this.state.isLoading = status;
  }
}
