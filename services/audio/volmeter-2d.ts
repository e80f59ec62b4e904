import { Inject } from 'services/core';
import type { CustomizationService } from 'services/customization';
import { isDeepEqual } from 'util/deep-equal';
import type { AudioSource } from './audio-source';
import {
  type ChannelLevel,
  followPeaks,
  layOutMeter,
  meterHeight,
  type Patch,
} from './meter-picture';
import { watchLevels } from './watch-levels';

/**
 * For views: the level of one source as a bar for each of its channels. The canvas is as wide as its
 * parent. It is drawn when its picture changes, so that a silent source costs nothing.
 */
export class Volmeter2d {
  @Inject() private customizationService!: CustomizationService;

  /** There is none before the first level. */
  private context: CanvasRenderingContext2D | null = null;
  private levels: ChannelLevel[] = [];
  private drawn: Patch[] = [];
  private readonly releases: (() => void)[];

  constructor(
    { sourceId }: Pick<AudioSource, 'sourceId'>,
    private readonly canvas: HTMLCanvasElement,
    /** Gets the height of the canvas. */
    private readonly spacer?: HTMLElement | null,
    /** Called before the first drawing. */
    private readonly onRenderingInit?: () => void,
    /** False where something else draws: the meter only keeps the room for it. */
    private readonly volmetersEnabled = true,
  ) {
    canvas.style.width = '100%';
    this.setHeight(meterHeight(2));
    const resizing = new ResizeObserver(([{ contentRect }]) => this.setWidth(contentRect.width));
    resizing.observe(canvas);
    this.releases = [
      () => resizing.disconnect(),
      this.customizationService.state.onChange(() => this.draw()),
      watchLevels(sourceId, ({ peak }) => this.show(peak)),
    ];
  }

  destroy() {
    for (const release of this.releases.splice(0)) release();
  }

  private show(peaks: number[]) {
    if (peaks.length === 0 && !this.context) return;
    if (this.volmetersEnabled && !this.context) {
      this.context = this.canvas.getContext('2d', { alpha: false });
      this.onRenderingInit?.();
    }
    if (peaks.length !== this.levels.length) this.setHeight(meterHeight(peaks.length));
    this.levels = followPeaks(this.levels, peaks, performance.now());
    this.draw();
  }

  private setHeight(height: number) {
    this.canvas.height = height;
    for (const element of [this.canvas, this.spacer])
      element?.style.setProperty('height', `${height}px`);
  }

  private setWidth(width: number) {
    // Even the same size empties a canvas.
    if (Math.floor(width) === this.canvas.width) return;
    this.canvas.width = Math.floor(width);
    this.draw();
  }

  private draw() {
    if (!this.context) return;
    const { sectionBackground: background, isDarkTheme: isDark } = this.customizationService;
    const patches = layOutMeter(this.levels, { width: this.canvas.width, background, isDark });
    if (isDeepEqual(patches, this.drawn)) return;
    this.drawn = patches;
    for (const [color, ...rectangle] of patches) {
      this.context.fillStyle = color;
      this.context.fillRect(...rectangle);
    }
  }
}
