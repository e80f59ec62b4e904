import type { Handle, TransitionState } from 'engine/protocol';
import type { EngineTime, Tell } from '../parts';

interface Run {
  run: number;
  /** Null until a frame begins it. */
  start: EngineTime | null;
  stopped: boolean;
}

/** How far each transition is on its way. Time alone moves them: a hidden one ends as well. */
export class TransitionRuns {
  private readonly runs = new Map<Handle, Run>();

  constructor(private readonly tell: Tell) {}

  put(handle: Handle, { towards }: TransitionState) {
    if (!towards) this.runs.delete(handle);
    else if (this.runs.get(handle)?.run !== towards.run) {
      this.runs.set(handle, { run: towards.run, start: null, stopped: false });
    }
  }

  drop(handle: Handle) {
    this.runs.delete(handle);
  }

  /** 0 at the start, 1 once the target is all there is. */
  progress(handle: Handle, time: EngineTime, durationMs: number): number {
    const run = this.runs.get(handle);
    if (!run || run.stopped || durationMs <= 0) return 1;
    run.start ??= time;
    return Math.min(1, Math.max(0, (time - run.start) / durationMs));
  }

  /** Reports the runs that have reached their target. Called after the frame of that time was drawn. */
  finish(time: EngineTime, durationOf: (handle: Handle) => number) {
    for (const [handle, run] of this.runs) {
      if (run.stopped || this.progress(handle, time, durationOf(handle)) < 1) continue;
      run.stopped = true;
      this.tell({ report: 'transition-stopped', handle, run: run.run });
    }
  }
}
