import { getUnlitShare } from 'services/audio/meter-picture';
import { watchLevels } from 'services/audio/watch-levels';
import { getStore } from 'services/core';
import type { Color } from 'services/customization/themes';
import { compileShaderSource, linkShaderProgram } from 'util/shaders';
import { Services } from 'views/services';
import { getShownSourceIds, getShownSources } from '../shown-sources';
import fragmentSource from './volmeter.frag?raw';
import vertexSource from './volmeter.vert?raw';

/** In dB. The scale is linear in them and ends at 0. */
const levels = { lowest: -60, warning: -20, danger: -9 };

const colors = {
  greenOnDark: { r: 128, g: 245, b: 210 },
  greenOnLight: { r: 18, g: 128, b: 121 },
  yellow: { r: 255, g: 205, b: 71 },
  red: { r: 252, g: 62, b: 63 },
};

/** In pixels, as MixerItem.module.css lays a row out. */
const row = { height: 96, firstBar: 39 };
const bar = { height: 3, distance: 5, markWidth: 4 };

const fpsLimit = 30;
const heldFrames = 100;
/** A bar takes so many ms to reach a new level. */
const interpolationTime = 35;
/** After so many ms without a level none is coming: the window is hidden. */
const patience = 500;

/** Two triangles that cover the unit square. */
const corners = [0, 0, 0, 1, 1, 0, 1, 0, 0, 1, 1, 1];

/** The levels of one source, in dB for each of its channels. */
interface VolmeterSubscription {
  currentPeaks: number[];
  /** What was drawn last. */
  interpolatedPeaks: number[];
  lastEventTime: number;
  peakHolds: number[];
  /** The frames for which each held peak still stays. */
  peakHoldCounters: number[];
  stop: () => void;
}

function isMoving(subscription: VolmeterSubscription): boolean {
  const { currentPeaks, interpolatedPeaks, peakHolds, lastEventTime } = subscription;
  const isLit = (peak: number, channel: number) =>
    [peak, interpolatedPeaks[channel], peakHolds[channel]].some(level => level > levels.lowest);
  return performance.now() - lastEventTime < patience && currentPeaks.some(isLit);
}

/** Draws the meters of all rows of the mixer on one canvas, for as long as one of them moves. */
export class GLVolmetersController {
  private subscriptions = new Map<string, VolmeterSubscription>();
  private sourcesOrder: string[] = [];
  private canvas!: HTMLCanvasElement;
  private gl!: WebGLRenderingContext;
  /** There is none where the GPU can't draw. */
  private program: WebGLProgram | null = null;
  private uniforms = new Map<string, WebGLUniformLocation | null>();
  private pendingFrame: number | null = null;
  /** Null when the next frame is drawn however soon it comes. */
  private drawnFrameNumber: number | null = null;
  private releases: (() => void)[] = [];

  /** `onFailure`: there is no GPU to draw with, or none any more. */
  constructor(private readonly onFailure: () => void) {}

  init() {
    this.releases.push(
      getStore().watch(getShownSourceIds, () => this.subscribeVolmeters()).stop,
      Services.CustomizationService.state.onChange(() => this.requestFrame()),
    );
    this.subscribeVolmeters();
  }

  get audioSources() {
    return getShownSources();
  }

  /** A source that stays in the mixer keeps its channel and its levels. */
  subscribeVolmeters() {
    this.sourcesOrder = this.audioSources.map(({ sourceId }) => sourceId);
    for (const sourceId of this.subscriptions.keys()) {
      if (!this.sourcesOrder.includes(sourceId)) this.unsubscribeVolmeter(sourceId);
    }
    for (const sourceId of this.sourcesOrder) {
      if (this.subscriptions.has(sourceId)) continue;
      const subscription: VolmeterSubscription = {
        currentPeaks: [levels.lowest, levels.lowest],
        interpolatedPeaks: [],
        lastEventTime: 0,
        peakHolds: [],
        peakHoldCounters: [],
        stop: watchLevels(sourceId, ({ peak }) => this.receive(subscription, peak)),
      };
      this.subscriptions.set(sourceId, subscription);
    }
    this.requestFrame();
  }

  unsubscribeVolmeter(sourceId: string) {
    this.subscriptions.get(sourceId)?.stop();
    this.subscriptions.delete(sourceId);
  }

  beforeDestroy() {
    this.program = null;
    if (this.pendingFrame !== null) cancelAnimationFrame(this.pendingFrame);
    for (const sourceId of this.subscriptions.keys()) this.unsubscribeVolmeter(sourceId);
    for (const release of this.releases.splice(0)) release();
  }

  /** Answers whether the GPU draws on it. */
  setupNewCanvas(canvas: HTMLCanvasElement): boolean {
    // Where the processor would stand in for the GPU, the 2D meters cost a third.
    const gl = canvas.getContext('webgl', { alpha: false, failIfMajorPerformanceCaveat: true });
    if (gl) {
      Object.assign(this, { canvas, gl });
      const resizing = new ResizeObserver(() => this.setCanvasSize());
      resizing.observe(canvas);
      canvas.addEventListener('webglcontextlost', this.onFailure);
      this.releases.push(() => {
        resizing.disconnect();
        canvas.removeEventListener('webglcontextlost', this.onFailure);
        // A page has only a few contexts, and the collector may come late.
        gl.getExtension('WEBGL_lose_context')?.loseContext();
      });
      this.initWebglRendering();
    }
    if (!this.program) this.onFailure();
    return this.program !== null;
  }

  onRequestAnimationFrameHandler(now: number) {
    this.pendingFrame = null;
    const frameNumber = Math.ceil(now / (1000 / fpsLimit));
    if (frameNumber !== this.drawnFrameNumber) this.drawVolmeters();
    const goesOn = [...this.subscriptions.values()].some(isMoving);
    this.drawnFrameNumber = goesOn ? frameNumber : null;
    if (goesOn) this.requestFrame();
  }

  initWebglRendering() {
    const { gl } = this;
    const vertexShader = compileShaderSource(gl, vertexSource, gl.VERTEX_SHADER);
    const fragmentShader = compileShaderSource(gl, fragmentSource, gl.FRAGMENT_SHADER);
    this.program =
      vertexShader && fragmentShader && linkShaderProgram(gl, vertexShader, fragmentShader);
    if (!this.program) return;
    // biome-ignore lint/correctness/useHookAtTopLevel: no hook
    gl.useProgram(this.program);

    const position = gl.getAttribLocation(this.program, 'a_position');
    gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
    gl.bufferData(gl.ARRAY_BUFFER, new Float32Array(corners), gl.STATIC_DRAW);
    gl.enableVertexAttribArray(position);
    gl.vertexAttribPointer(position, 2, gl.FLOAT, false, 0, 0);

    gl.uniform2f(this.locate('u_scale'), 1, bar.height);
    gl.uniform1f(this.locate('u_warning'), this.dbToUnitScalar(levels.warning));
    gl.uniform1f(this.locate('u_danger'), this.dbToUnitScalar(levels.danger));
    this.setColorUniform('u_yellow', colors.yellow);
    this.setColorUniform('u_red', colors.red);
  }

  setColorUniform(name: string, { r, g, b }: Color) {
    this.gl.uniform3f(this.locate(name), r / 255, g / 255, b / 255);
  }

  /** A new size empties the canvas, so it is drawn at once. */
  setCanvasSize() {
    const { canvas } = this;
    canvas.width = canvas.clientWidth;
    canvas.height = canvas.clientHeight;
    this.drawVolmeters();
  }

  drawVolmeters() {
    const { gl, canvas } = this;
    const { sectionBackground: background, isDarkTheme } = Services.CustomizationService;
    gl.viewport(0, 0, canvas.width, canvas.height);
    gl.clearColor(background.r / 255, background.g / 255, background.b / 255, 1);
    gl.clear(gl.COLOR_BUFFER_BIT);
    gl.uniform2f(this.locate('u_resolution'), 1, canvas.height);
    this.setColorUniform('u_background', background);
    gl.uniform1f(this.locate('u_unlitShare'), getUnlitShare(isDarkTheme));
    this.setColorUniform('u_green', isDarkTheme ? colors.greenOnDark : colors.greenOnLight);
    this.sourcesOrder.forEach((sourceId, place) => {
      this.drawVolmeterWebgl(this.subscriptions.get(sourceId)!, row.firstBar + place * row.height);
    });
  }

  drawVolmeterWebgl(subscription: VolmeterSubscription, offset: number) {
    for (const channel of subscription.currentPeaks.keys()) {
      this.drawVolmeterChannelWebgl(subscription, channel, offset);
    }
  }

  drawVolmeterChannelWebgl(subscription: VolmeterSubscription, channel: number, offset: number) {
    const { gl } = this;
    const { currentPeaks, interpolatedPeaks, peakHolds, lastEventTime } = subscription;
    const peak = currentPeaks[channel];
    this.updatePeakHold(subscription, peak, channel);
    const progress = Math.min((performance.now() - lastEventTime) / interpolationTime, 1);
    interpolatedPeaks[channel] = this.lerp(interpolatedPeaks[channel] ?? peak, peak, progress);

    gl.uniform2f(this.locate('u_translation'), 0, offset + channel * bar.distance);
    gl.uniform1f(this.locate('u_volume'), this.dbToUnitScalar(interpolatedPeaks[channel]));
    const held = this.dbToUnitScalar(peakHolds[channel]);
    gl.uniform2f(this.locate('u_peakHold'), held, bar.markWidth / this.canvas.width);
    gl.drawArrays(gl.TRIANGLES, 0, corners.length / 2);
  }

  /** The share of a bar that a level lights; more than 1 above 0 dB. */
  dbToUnitScalar(db: number): number {
    return Math.max(1 - db / levels.lowest, 0);
  }

  updatePeakHold(subscription: VolmeterSubscription, peak: number, channel: number) {
    const { peakHolds, peakHoldCounters } = subscription;
    if (!peakHoldCounters[channel] || peak > peakHolds[channel]) {
      peakHolds[channel] = peak;
      peakHoldCounters[channel] = heldFrames;
    } else {
      peakHoldCounters[channel]--;
    }
  }

  lerp(from: number, to: number, fraction: number): number {
    return from + (to - from) * fraction;
  }

  private receive(subscription: VolmeterSubscription, peaks: number[]) {
    const hasOtherChannels = peaks.length !== subscription.currentPeaks.length;
    // From the depth of true silence a bar would not rise, but jump.
    subscription.currentPeaks = peaks.map(peak => Math.max(peak, levels.lowest));
    subscription.lastEventTime = performance.now();
    if (hasOtherChannels || isMoving(subscription)) this.requestFrame();
  }

  private requestFrame() {
    if (!this.program) return;
    this.pendingFrame ??= requestAnimationFrame(now => this.onRequestAnimationFrameHandler(now));
  }

  private locate(name: string) {
    const { gl, program, uniforms } = this;
    if (program && !uniforms.has(name)) uniforms.set(name, gl.getUniformLocation(program, name));
    return uniforms.get(name) ?? null;
  }
}
