import type { ContextState } from 'engine/protocol';
import type { EngineTime } from '../parts';

/** Timers fire on whole milliseconds; a frame may be this early. */
const earlyMs = 1;
/**
 * Share of a frame's time that is left between two frames even when the engine is late: without it a
 * busy machine would compose pictures and never get to hand them on.
 */
const breath = 0.3;

interface Beat {
  interval: number;
  /** Number of the next frame, counted from time 0: canvases of one rate tick together. */
  next: number;
}

export interface Frame {
  contextId: number;
  /** When the frame is due. Frames of one canvas are evenly spaced. */
  time: EngineTime;
  /** Frames before this one that were left out, because the engine was late. */
  skipped: number;
}

export interface FrameTimes {
  /** When the next frame of the fastest canvas is due after that time. */
  nextAfter(time: EngineTime): EngineTime;
}

/** Says when each canvas is due. Frames that it is too late for are left out and counted. */
export class FrameClock implements FrameTimes {
  private readonly beats = new Map<number, Beat>();
  private timer: NodeJS.Timeout | null = null;

  constructor(private readonly onFrames: (frames: Frame[]) => void) {}

  set({ contextId, video }: ContextState) {
    const rate = video.fpsNum / video.fpsDen;
    this.setRate(contextId, rate >= 1 && rate <= 1000 ? rate : 30);
  }

  setRate(contextId: number, framesPerSecond: number) {
    const interval = 1000 / framesPerSecond;
    if (this.beats.get(contextId)?.interval === interval) return;
    this.beats.set(contextId, {
      interval,
      next: Math.floor(performance.now() / interval) + 1,
    });
    this.schedule();
  }

  nextAfter(time: EngineTime): EngineTime {
    const intervals = [...this.beats.values()].map(beat => beat.interval);
    const interval = Math.min(1000, ...intervals);
    return (Math.floor((time + earlyMs) / interval) + 1) * interval;
  }

  drop(contextId: number) {
    if (this.beats.delete(contextId)) this.schedule();
  }

  stop() {
    this.beats.clear();
    this.schedule();
  }

  private schedule() {
    if (this.timer) clearTimeout(this.timer);
    this.timer = null;
    if (this.beats.size === 0) return;
    const now = performance.now();
    let due = Number.POSITIVE_INFINITY;
    let shortest = Number.POSITIVE_INFINITY;
    for (const { interval, next } of this.beats.values()) {
      due = Math.min(due, next * interval);
      shortest = Math.min(shortest, interval);
    }
    const delay = Math.max(Math.floor(due - now), Math.ceil(shortest * breath));
    // After a standstill, what has arrived meanwhile is read first: else what the user has hidden would be seen again.
    this.timer = setTimeout(() => setImmediate(() => this.tick()), delay);
  }

  private tick() {
    const now = performance.now() + earlyMs;
    const frames: Frame[] = [];
    for (const [contextId, beat] of this.beats) {
      const current = Math.floor(now / beat.interval);
      if (current < beat.next) continue;
      const skipped = current - beat.next;
      frames.push({ contextId, time: current * beat.interval, skipped });
      beat.next = current + 1;
    }
    try {
      if (frames.length > 0) this.onFrames(frames);
    } finally {
      this.schedule();
    }
  }
}
