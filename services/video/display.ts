import { getStore, Inject } from 'services/core';
import type { Color } from 'services/customization/themes';
import type { SelectionService } from 'services/selection';
import type { SourcesService } from 'services/sources';
import type { VideoSettingsService } from 'services/video-settings';
import { getStartRecord } from 'shell/client/ipc';
import { fitPicture } from 'util/fit-picture';
import { onUnload } from 'util/on-unload';
import type { Area } from 'util/rect';
import type { CanvasDisplay, VideoService } from './index';
import { paintPictures } from './paint-pictures';

export interface DisplayOptions {
  /** One source, scene or transition in place of a canvas. */
  sourceId?: string;
  type?: CanvasDisplay;
  /** 0 the canvas itself, 1 what is streamed, 2 what is recorded. */
  renderingMode?: number;
  /** The window whose end is also the display's; without it, this one. */
  tarvoWindowId?: string;
  /** Of the border around the picture. */
  paddingColor?: Color;
  paddingSize?: number;
  /** Pictures as fine as the canvas, which cost more. */
  hasFullDetail?: boolean;
}

/**
 * A picture of the engine in an element of this page: a canvas, a source, or what one of the outputs
 * shows. Sizes and positions are device pixels of the element.
 */
export class Display {
  @Inject() private videoService!: VideoService;
  @Inject() private videoSettingsService!: VideoSettingsService;
  @Inject() private sourcesService!: SourcesService;
  @Inject() private selectionService!: SelectionService;

  readonly sourceId: string | undefined;
  readonly type: CanvasDisplay;
  readonly renderingMode: number;
  readonly tarvoWindowId: string;

  /** What the engine was told last. */
  currentPosition: Area = { x: 0, y: 0, width: 0, height: 0 };
  /** Where the engine draws the picture inside the display. */
  outputRegion: Area = { x: 0, y: 0, width: 0, height: 0 };
  drawingUI = true;
  displayDestroyed = false;

  private readonly paddingSize: number;
  private readonly listeners = new Set<(region: Area) => void>();
  private readonly releases: (() => void)[] = [];
  private stopTracking: (() => void) | null = null;

  constructor(
    /** Another one for each display. */
    readonly name: string,
    options: DisplayOptions = {},
  ) {
    this.sourceId = options.sourceId;
    this.type = options.type ?? 'horizontal';
    this.renderingMode = options.renderingMode ?? 0;
    this.tarvoWindowId = options.tarvoWindowId ?? getStartRecord().windowId;
    this.paddingSize = options.paddingSize ?? 0;
    const { actions } = this.videoService;
    actions.createOBSDisplay(
      this.tarvoWindowId,
      name,
      this.renderingMode,
      this.type,
      this.sourceId,
    );
    actions.setOBSDisplayPaddingSize(name, this.paddingSize);
    if (options.hasFullDetail) actions.setOBSDisplayFullDetail(name, true);
    this.setPaddingColor(options.paddingColor ?? { r: 11, g: 22, b: 28 });

    const picture = getStore().watch(
      () => this.pictureSize,
      () => this.refreshOutputRegion(),
    );
    const hasGuideLines = getStore().watch(
      () => this.selectionService.state.selectedIds.length <= 1,
      isOn => this.switchGridlines(isOn),
    );
    if (!hasGuideLines.value) this.switchGridlines(false);
    const stopWaiting = onUnload(() => this.destroy());
    this.releases.push(picture.stop, hasGuideLines.stop, stopWaiting);
  }

  /** Fills the element with the picture, and follows its size. */
  trackElement(element: HTMLElement) {
    this.stopTracking?.();
    const canvas = document.createElement('canvas');
    Object.assign(canvas.style, { display: 'block', width: '100%', height: '100%' });
    element.append(canvas);
    const painting = paintPictures(canvas, this.name, () =>
      this.videoService.actions.return.getPreviewAddress(),
    );
    const observer = new ResizeObserver(
      ([
        {
          devicePixelContentBoxSize: [box],
        },
      ]) => {
        painting.setScaleFactor(devicePixelRatio);
        this.resize(box.inlineSize, box.blockSize);
      },
    );
    observer.observe(element, { box: 'device-pixel-content-box' });
    this.stopTracking = () => {
      observer.disconnect();
      painting.stop();
      canvas.remove();
    };
  }

  /** Called with each new region in which the picture is drawn. */
  onOutputResize(listener: (region: Area) => void) {
    this.listeners.add(listener);
  }

  resize(width: number, height: number) {
    if (this.displayDestroyed) return;
    this.currentPosition = { ...this.currentPosition, width, height };
    this.videoService.actions.resizeOBSDisplay(this.name, width, height);
    this.refreshOutputRegion();
  }

  /** For a display that tracks no element. One that does is painted wherever its element is. */
  move(x: number, y: number) {
    if (this.displayDestroyed) return;
    this.currentPosition = { ...this.currentPosition, x, y };
    this.videoService.actions.moveOBSDisplay(this.name, x, y);
  }

  /** The engine goes by the same rule, so nobody has to ask it. */
  refreshOutputRegion() {
    this.outputRegion = fitPicture(this.currentPosition, this.paddingSize, this.pictureSize);
    for (const listener of this.listeners) listener(this.outputRegion);
  }

  setPaddingColor({ r, g, b }: Color) {
    this.videoService.actions.setOBSDisplayPaddingColor(this.name, r, g, b);
  }

  /** The marks for editing are drawn over the picture. */
  setShoulddrawUI(drawingUI: boolean) {
    this.drawingUI = drawingUI;
    this.videoService.actions.setOBSDisplayShouldDrawUI(this.name, drawingUI);
  }

  switchGridlines(isOn: boolean) {
    if (this.drawingUI) this.videoService.actions.setOBSDisplayDrawGuideLines(this.name, isOn);
  }

  destroy() {
    if (this.displayDestroyed) return;
    this.displayDestroyed = true;
    this.listeners.clear();
    this.stopTracking?.();
    for (const release of this.releases) release();
    this.videoService.actions.destroyOBSDisplay(this.name);
  }

  private get pictureSize() {
    const { sourceId, type } = this;
    const source = this.sourcesService.views.getSource(sourceId ?? '');
    if (source && source.type !== 'scene') return { width: source.width, height: source.height };
    const { baseWidth: width, baseHeight: height } =
      this.videoSettingsService.baseResolutions[type];
    return { width, height };
  }
}
