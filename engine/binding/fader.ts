import type { Change, MeterRecord } from '../protocol';
import { volmeterCallback } from './callbacks';
import type { Input } from './input';
import { journal, type Recorded } from './journal';
import { toNumber } from './plain';

/** What position 0 reads in decibels, since forms and records can't hold minus infinity. */
const silence = -100;

/**
 * Moves the volume of an input. The position is the cube root of the multiplier: half way is -18 dB,
 * so that most of the way lies where ears hear differences.
 */
export class Fader {
  private input: Input | null = null;
  private ownMultiplier = 1;

  attach(input: Input) {
    this.input = input;
  }

  detach() {
    this.ownMultiplier = this.mul;
    this.input = null;
  }

  destroy() {
    this.detach();
  }

  /** 0 to 1. */
  get deflection(): number {
    return Math.min(1, Math.cbrt(this.mul));
  }

  set deflection(position: number) {
    this.mul = Math.min(1, Math.max(0, toNumber(position, this.deflection))) ** 3;
  }

  get db(): number {
    return Math.max(silence, 20 * Math.log10(this.mul));
  }

  /** Linear. Collections can hold values above 1, which are kept. */
  get mul(): number {
    return this.input ? this.input.volume : this.ownMultiplier;
  }

  set mul(multiplier: number) {
    if (this.input) this.input.volume = multiplier;
    else this.ownMultiplier = Math.max(0, toNumber(multiplier, this.ownMultiplier));
  }
}

/** All inputs with a meter, as the engine process needs to know them. */
class MeteredInputs implements Recorded {
  private readonly meters = new Map<Volmeter, Input>();

  set(meter: Volmeter, input: Input | null) {
    if (input) this.meters.set(meter, input);
    else this.meters.delete(meter);
    journal.touch(this);
  }

  toChange(): Change {
    const handles = new Set([...this.meters.values()].map(input => input.handle));
    return { op: 'put-meters', handles: [...handles] };
  }

  /** One batch for all inputs: the studio compares microphones within it. */
  report(records: MeterRecord[]) {
    const names = new Map([...this.meters.values()].map(({ handle, name }) => [handle, name]));
    const reports = records
      .filter(({ handle, peak }) => names.has(handle) && peak.length > 0)
      .map(({ handle, magnitude, peak, inputPeak }) => ({
        sourceName: names.get(handle)!,
        magnitude,
        peak,
        inputPeak,
      }));
    if (reports.length > 0) volmeterCallback.report(reports);
  }
}

export const meteredInputs = new MeteredInputs();
journal.add(meteredInputs);

/** Makes its input appear in the meter reports. */
export class Volmeter {
  attach(input: Input) {
    meteredInputs.set(this, input);
  }

  detach() {
    meteredInputs.set(this, null);
  }

  destroy() {
    this.detach();
  }
}

export const FaderFactory = {
  create(_type?: number): Fader {
    return new Fader();
  },
};

export const VolmeterFactory = {
  create(_type?: number): Volmeter {
    return new Volmeter();
  },
};
