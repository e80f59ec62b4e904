import type {
  EngineTime,
  KeptOut,
  Shares,
  SoundConsumer,
  SoundInputs,
  SoundSink,
  Tell,
} from 'engine/process/parts';
import type { Change, Handle } from 'engine/protocol';
import { Captures } from './captures';
import { type AudioDeviceLists, AudioDevices } from './devices';
import { Mixer, mixerStepMs } from './mixer';
import { Monitor } from './monitor';

const meterIntervalMs = 50;

/** Everything that is heard: captures devices, mixes all inputs and measures them. */
export class SoundSide implements SoundInputs {
  private mixer = new Mixer(performance.now());
  private audioDevices: AudioDevices;
  private captures: Captures;
  private monitor = new Monitor();
  /** Each has a stream of its own to the device, where the sound server mixes them. */
  private conversations = new Set<Monitor>();
  private monitoringDevice = 'default';
  private tellDevices: (lists: AudioDeviceLists) => void = () => {};
  private timers: NodeJS.Timeout[];
  private updatesCaptures = false;
  private closed = false;

  constructor(testDevices: Record<string, string[]> | undefined, tell: Tell) {
    this.audioDevices = new AudioDevices(testDevices, () => this.followDevices());
    this.captures = new Captures(this.audioDevices, (handle, kind) =>
      kind === 'input' ? this.openConversation(handle) : this.mixer.open(handle),
    );
    this.mixer.monitor = {
      // On the device that it captures, the desktop's sound would feed itself.
      takes: handle => this.monitor.sink !== this.captures.sinkOf(handle),
      write: block => this.monitor.write(block),
    };
    this.timers = [
      // After a busy moment, what has arrived meanwhile is read first.
      setInterval(() => setImmediate(() => this.mixer.advance(performance.now())), mixerStepMs),
      setInterval(() => {
        const meters = this.mixer.readMeters(handle => this.captures.hasChosenDevice(handle));
        if (meters.length > 0) tell({ report: 'meters', meters });
      }, meterIntervalMs),
    ];
  }

  open(handle: Handle) {
    return this.mixer.open(handle);
  }

  openConversation(handle: Handle): SoundSink {
    const monitor = new Monitor();
    monitor.playOn(this.monitor.sink);
    this.conversations.add(monitor);
    const sink = this.mixer.openConversation(handle, block => monitor.write(block));
    return {
      ...sink,
      close: () => {
        sink.close();
        monitor.playOn(null);
        this.conversations.delete(monitor);
      },
    };
  }

  setHeard(handles: ReadonlySet<Handle>, keptOut: KeptOut, shares: Shares, time: EngineTime) {
    this.mixer.setHeard(handles, keptOut, shares, time);
    this.updateCaptures();
  }

  tap(handle: Handle, listener: (samples: Float32Array) => void) {
    const end = this.mixer.tap(handle, listener);
    this.updateCaptures();
    return () => {
      end();
      this.updateCaptures();
    };
  }

  /** Each change of the model, in order. It counts for the sound from that time on. */
  apply(change: Change, time: EngineTime = performance.now()) {
    this.mixer.apply(change, time);
    this.captures.apply(change);
    if (change.op === 'put-monitoring') {
      this.monitoringDevice = change.device;
      this.followDevices();
    }
    this.updateCaptures();
  }

  /** Hands over every mixed block until the returned function is called. */
  listen(consumer: SoundConsumer) {
    return this.mixer.listen(consumer);
  }

  /** The listener gets the lists whenever they may have changed. */
  onDevices(listener: (lists: AudioDeviceLists) => void) {
    this.tellDevices = listener;
  }

  /** A sound server tells of its devices by itself; the first look, and those for cards, must be asked for. */
  lookForDevices() {
    return this.audioDevices.refresh();
  }

  close() {
    this.closed = true;
    for (const timer of this.timers) clearInterval(timer);
    this.captures.close();
    this.monitorOn(null);
    this.audioDevices.close();
  }

  private followDevices() {
    if (this.closed) return;
    this.captures.followDevices();
    this.monitorOn(this.audioDevices.findSink(this.monitoringDevice));
    this.tellDevices(this.audioDevices.lists);
  }

  private monitorOn(sink: string | null) {
    for (const monitor of [this.monitor, ...this.conversations]) monitor.playOn(sink);
  }

  /** Once for a whole batch of changes: an input that is put anew keeps its device. */
  private updateCaptures() {
    if (this.updatesCaptures) return;
    this.updatesCaptures = true;
    setImmediate(() => {
      this.updatesCaptures = false;
      if (!this.closed) this.captures.update(handle => this.mixer.isNeeded(handle));
    });
  }
}
