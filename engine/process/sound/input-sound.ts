import type { SoundSink } from 'engine/process/parts';
import type { InputState } from 'engine/protocol';
import { Fader, Gate, toMono } from './fader';
import { FilterChain } from './filters';
import { Meter } from './meter';
import { blockLength, channels, samplesPerMs } from './samples';
import { SoundQueue } from './sound-queue';
import { SoundTap } from './sound-tap';

const allTracks = 0b111111;
const monitoring = { off: 0, only: 1 };

/** The sound of one input: what its source delivers, its filters, its fader and its level. */
export class InputSound {
  readonly meter = new Meter();
  readonly block = new Float32Array(blockLength * channels);
  readonly taps = new Set<SoundTap>();
  readonly gates = { stream: new Gate(), recording: new Gate() };
  /** Its monitoring has a way past the mixer. */
  isConversation = false;
  private queues = new Set<SoundQueue>();
  private filters = new FilterChain();
  /** Null for a transition, whose sound has no fader. */
  private state: InputState | null = null;
  private fader = new Fader();

  update(state: InputState) {
    this.state = state;
    this.filters.update(state.filters);
    for (const queue of this.queues) queue.stretches = this.stretches;
    for (const tap of this.taps) tap.update(state);
  }

  open(onClose: () => void, onLate: (lateMs: number) => void): SoundSink {
    const queue: SoundQueue = new SoundQueue(() => {
      this.queues.delete(queue);
      onClose();
    }, onLate);
    queue.stretches = this.stretches;
    this.queues.add(queue);
    return {
      write: (samples, time) => {
        queue.write(samples, time);
        for (const tap of this.taps) tap.write(samples, time);
      },
      flush: () => {
        queue.flush();
        for (const tap of this.taps) tap.flush();
      },
      close: () => queue.close(),
    };
  }

  /** Gives what ends it. */
  tap(listener: (samples: Float32Array) => void): () => void {
    const tap = new SoundTap(listener);
    if (this.state) tap.update(this.state);
    this.taps.add(tap);
    return () => {
      this.taps.delete(tap);
      tap.close();
    };
  }

  get name() {
    return this.state?.name ?? '';
  }

  get isTransition() {
    return this.state === null;
  }

  get isMuted() {
    return this.state?.muted ?? false;
  }

  get isAudible() {
    return !this.isMuted && this.volume > 0;
  }

  get listensToAnother() {
    return this.filters.hasSidechain;
  }

  get volume() {
    return this.state?.volume ?? 1;
  }

  get tracks() {
    if (this.state?.monitoringType === monitoring.only) return 0;
    return this.state?.audioMixers ?? allTracks;
  }

  get isMonitored() {
    return this.state !== null && this.state.monitoringType !== monitoring.off;
  }

  /** Only the mixer has the other input that a filter listens to. */
  get isMonitoredAtOnce() {
    return this.isConversation && this.isMonitored && !this.listensToAnother;
  }

  get isMono() {
    return this.state?.forceMono ?? false;
  }

  private get stretches() {
    return !this.state?.settings.use_device_timing;
  }

  get delayMs() {
    return this.state?.syncOffsetMs ?? 0;
  }

  /** False when no source delivers sound for this input. */
  get isOpen() {
    return this.queues.size > 0;
  }

  /** Takes what is heard from that position on, before any filter. */
  read(position: number) {
    const delay = Math.round(this.delayMs * samplesPerMs);
    const start = position - delay + this.filters.latency;
    this.block.fill(0);
    for (const queue of this.queues) {
      queue.read(start, this.block);
      queue.forget(start);
    }
  }

  filter(soundOf: (name: string) => Float32Array | null) {
    this.filters.process(this.block, soundOf);
    if (this.isMono) toMono(this.block);
    this.meter.measure(this.block);
  }

  /** False when nothing is left to hear. */
  fade(isHeard: boolean): boolean {
    return this.fader.apply(this.block, isHeard && !this.isMuted ? this.volume : 0);
  }

  close() {
    this.filters.close();
  }
}
