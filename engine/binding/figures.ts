import type { Report } from '../protocol';
import { countFrames } from './video-context';

type FiguresReport = Extract<Report, { report: 'figures' }>;

export interface PerformanceStatistics {
  CPU: number;
  numberDroppedFrames: number;
  percentageDroppedFrames: number;
  /** Kilobits a second. */
  streamingBandwidth: number;
  frameRate: number;
}

/** A process counts from its own start. These counts go on when another one takes its place. */
class Figures {
  laggedFrames = 0;
  totalFrames = 0;
  private last: FiguresReport | null = null;

  take(report: FiguresReport) {
    const { last } = this;
    this.laggedFrames += report.laggedFrames - (last?.laggedFrames ?? 0);
    this.totalFrames += report.totalFrames - (last?.totalFrames ?? 0);
    for (const { contextId, skippedFrames, encodedFrames } of report.contexts) {
      const before = last?.contexts.find(context => context.contextId === contextId);
      countFrames(
        contextId,
        skippedFrames - (before?.skippedFrames ?? 0),
        encodedFrames - (before?.encodedFrames ?? 0),
      );
    }
    this.last = report;
  }

  processEnded() {
    this.last = null;
  }

  get statistics(): PerformanceStatistics {
    return {
      CPU: this.last?.cpu ?? 0,
      numberDroppedFrames: this.last?.droppedFrames ?? 0,
      percentageDroppedFrames: this.last?.droppedPercentage ?? 0,
      streamingBandwidth: this.last?.bandwidth ?? 0,
      frameRate: this.last?.frameRate ?? 0,
    };
  }
}

export const figures = new Figures();
