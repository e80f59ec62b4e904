import { ViewHandler } from 'services/core';

export enum EStreamQuality {
  GOOD = 'GOOD',
  FAIR = 'FAIR',
  POOR = 'POOR',
}

export interface PerformanceState {
  /** Percent of all processors, for the whole studio. */
  CPU: number;
  /** By the network. */
  numberDroppedFrames: number;
  percentageDroppedFrames: number;
  /** By the encoder. The percentage is that of the last interval. */
  numberSkippedFrames: number;
  percentageSkippedFrames: number;
  /** By the renderer. The percentage is that of the last interval. */
  numberLaggedFrames: number;
  percentageLaggedFrames: number;
  numberEncodedFrames: number;
  numberRenderedFrames: number;
  /** Kilobits a second. */
  streamingBandwidth: number;
  frameRate: number;
}

export class PerformanceServiceViews extends ViewHandler<PerformanceState> {
  get cpuPercent() {
    return this.state.CPU.toFixed(1);
  }

  get frameRate() {
    return this.state.frameRate.toFixed(2);
  }

  get droppedFrames() {
    return this.state.numberDroppedFrames;
  }

  get percentDropped() {
    return (this.state.percentageDroppedFrames || 0).toFixed(1);
  }

  get bandwidth() {
    return this.state.streamingBandwidth.toFixed(0);
  }

  get streamQuality(): EStreamQuality {
    const { percentageDroppedFrames, percentageLaggedFrames, percentageSkippedFrames } = this.state;
    const worst = Math.max(
      percentageDroppedFrames,
      percentageLaggedFrames,
      percentageSkippedFrames,
    );
    if (worst > 50) return EStreamQuality.POOR;
    return worst > 30 ? EStreamQuality.FAIR : EStreamQuality.GOOD;
  }
}
