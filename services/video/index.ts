import { NodeObs, type PreviewAddress } from 'obs-api';
import { ExecuteInCurrentWindow, InitAfter, Inject, Service } from 'services/core';
import type { SettingsService } from 'services/settings';
import type { VideoSettingsService } from 'services/video-settings';
import { getIpc } from 'shell/client/ipc';
import { ScalableRectangle } from 'util/scalable-rectangle';
import type { CanvasDisplay } from './canvas-display';

export type { CanvasDisplay } from './canvas-display';

/** The engine's side of the displays that pages show, and the size of the canvases. */
@InitAfter('UserService')
@InitAfter('VideoSettingsService')
export class VideoService extends Service {
  @Inject() private settingsService!: SettingsService;
  @Inject() private videoSettingsService!: VideoSettingsService;

  /** By the window that shows them. */
  private displays = new Map<string, Set<string>>();

  override init() {
    // One that crashes or is closed at once can't destroy them, and a camera would stay on for them.
    getIpc().on('page-ended', (windowId: string) => {
      for (const name of this.displays.get(windowId) ?? []) this.destroyOBSDisplay(name);
      this.displays.delete(windowId);
    });
  }

  get baseResolutions() {
    return this.videoSettingsService.baseResolutions;
  }

  @ExecuteInCurrentWindow()
  getScreenRectangle(display: CanvasDisplay = 'horizontal'): ScalableRectangle {
    const { baseWidth: width, baseHeight: height } = this.baseResolutions[display];
    return new ScalableRectangle({ x: 0, y: 0, width, height });
  }

  /** Of the main canvas, as a scene collection keeps it. */
  setBaseResolution(resolutions?: Partial<VideoSettingsService['baseResolutions']>) {
    const { baseWidth, baseHeight } = {
      ...this.baseResolutions.horizontal,
      ...resolutions?.horizontal,
    };
    this.settingsService.setSettingValue('Video', 'Base', `${baseWidth}x${baseHeight}`);
  }

  /** Where pages get the pictures of displays. Null while the engine starts again. */
  getPreviewAddress(): PreviewAddress | null {
    return NodeObs.previewAddress;
  }

  /** The display ends with the window's page, at the latest. */
  createOBSDisplay(
    windowId: string,
    name: string,
    renderingMode: number,
    type: CanvasDisplay = 'horizontal',
    sourceId?: string,
  ) {
    const { contexts } = this.videoSettingsService;
    const context = contexts[type] ?? contexts.horizontal;
    if (sourceId) {
      NodeObs.OBS_content_createSourcePreviewDisplay(null, sourceId, name, false, context);
    } else {
      NodeObs.OBS_content_createDisplay(null, name, renderingMode, false, context);
    }
    this.displays.set(windowId, (this.displays.get(windowId) ?? new Set()).add(name));
  }

  destroyOBSDisplay(name: string) {
    NodeObs.OBS_content_destroyDisplay(name);
    for (const names of this.displays.values()) names.delete(name);
  }

  /** In device pixels. */
  resizeOBSDisplay(name: string, width: number, height: number) {
    NodeObs.OBS_content_resizeDisplay(name, width, height);
  }

  moveOBSDisplay(name: string, x: number, y: number) {
    NodeObs.OBS_content_moveDisplay(name, x, y);
  }

  /** Where the picture lies in the display. */
  getOBSDisplayPreviewOffset(name: string): { x: number; y: number } {
    return NodeObs.OBS_content_getDisplayPreviewOffset(name);
  }

  getOBSDisplayPreviewSize(name: string): { width: number; height: number } {
    return NodeObs.OBS_content_getDisplayPreviewSize(name);
  }

  setOBSDisplayPaddingColor(name: string, r: number, g: number, b: number) {
    NodeObs.OBS_content_setPaddingColor(name, r, g, b);
  }

  setOBSDisplayPaddingSize(name: string, size: number) {
    NodeObs.OBS_content_setPaddingSize(name, size);
  }

  /** The marks for editing. */
  setOBSDisplayShouldDrawUI(name: string, drawUI: boolean) {
    NodeObs.OBS_content_setShouldDrawUI(name, drawUI);
  }

  /** Its pictures are as fine as the canvas, where those of other displays are kept small. */
  setOBSDisplayFullDetail(name: string, hasFullDetail: boolean) {
    NodeObs.OBS_content_setFullDetail(name, hasFullDetail);
  }

  setOBSDisplayDrawGuideLines(name: string, drawGuideLines: boolean) {
    NodeObs.OBS_content_setDrawGuideLines(name, drawGuideLines);
  }
}
