import type { Change, Settings } from '../protocol';
import { transitionCallback } from './callbacks';
import { ConfiguredObject } from './configured-object';
import { exchangeHold, NameTable } from './engine-object';
import type { Input } from './input';
import { journal, type Recorded } from './journal';
import { toNumber } from './plain';
import { asInput, type Scene } from './scene';
import { findTransitionType } from './transition-types';

/** The longest that a timer can wait. */
const longestTimer = 2 ** 31 - 1;

export const transitions = new NameTable<Transition>();

let lastRun = 0;

/** Shows one object, and leads from it to another. */
export class Transition extends ConfiguredObject implements Recorded {
  private shown: Input | null = null;
  private towards: { source: Input; durationMs: number; run: number } | null = null;

  constructor(name: string, type: string, settings?: Settings | null) {
    super(name, findTransitionType(type), settings);
    transitions.add(this);
    journal.add(this);
  }

  /** During a run, what it started from. */
  get shownObject(): Input | null {
    return this.shown;
  }

  /** At once and without animation. A run that this interrupts has stopped as well. */
  showNow(source: Input | Scene | null) {
    const wasRunning = this.towards !== null;
    this.show(source ? asInput(source) : null);
    if (wasRunning) this.reportStop();
  }

  /** A run that this one replaces goes unreported: the studio waits for one stop. */
  startTowards(source: Input | Scene, durationMs: number) {
    if (!source) return;
    if (this.towards) this.show(this.towards.source);
    const target = asInput(source);
    const run = ++lastRun;
    target.hold();
    this.towards = { source: target, durationMs: Math.max(0, toNumber(durationMs, 0)), run };
    journal.touch(this);
    if (!journal.connected) this.stopByClock(run);
  }

  /** The engine process has finished a run, and shows its target. */
  runStopped(run: number) {
    if (this.towards?.run !== run) return;
    this.show(this.towards.source);
    this.reportStop();
  }

  /** Nobody is left to finish the run, but the studio waits for its end. */
  abandonRun() {
    if (this.towards) this.runStopped(this.towards.run);
  }

  toChange(): Change {
    const { towards } = this;
    return {
      op: 'put-source',
      handle: this.handle,
      state: {
        kind: 'transition',
        name: this.name,
        type: this.id,
        settings: this.settings,
        shown: this.shown?.handle ?? null,
        towards: towards && { ...towards, source: towards.source.handle },
      },
    };
  }

  protected settingsChanged() {
    journal.touch(this);
  }

  protected override forgetName() {
    transitions.delete(this);
  }

  protected dispose() {
    this.showNow(null);
    journal.remove(this, { op: 'drop-source', handle: this.handle });
  }

  private show(source: Input | null) {
    const { shown, towards } = this;
    exchangeHold(shown, source);
    this.shown = source;
    this.towards = null;
    towards?.source.letGo();
    journal.touch(this);
  }

  /**
   * Not when the next run of that name has begun by then: its stop is the one that the studio waits for.
   */
  private reportStop() {
    setImmediate(() => {
      const successor = transitions.find(this.name);
      if (!this.towards && !successor?.towards)
        transitionCallback.report([{ id: this.name, event: 'stop' }]);
    });
  }

  /** Without an engine process there is no picture, but a run still takes its time. */
  private stopByClock(run: number) {
    const { durationMs } = this.towards!;
    setTimeout(() => this.runStopped(run), Math.min(durationMs, longestTimer)).unref();
  }
}

export const TransitionFactory = {
  /** A type that isn't known acts as a cut. */
  create(type: string, name: string, settings?: Settings | null): Transition {
    return new Transition(name, type, settings);
  },
};
