import { type EngineTime, isSoundOnly, type SoundSink } from 'engine/process/parts';
import type { Change, Handle, InputState } from 'engine/protocol';
import { toText } from '../setting-values';
import { DeviceCapture } from './device-capture';
import type { AudioDevices, DeviceChoice } from './devices';

/** What is drawn on a screen reaches the canvas about this much later: the desktop's sound waits for it. */
const screenDelayMs = 20;

/** What was recorded until the end of a use arrives within this time. */
const onItsWayMs = 50;

export function deviceOf(input: InputState): DeviceChoice | null {
  const { type, settings } = input;
  if (isSoundOnly(input)) {
    const id = toText(settings.device_id) || 'default';
    return { kind: type.includes('output') ? 'output' : 'input', id };
  }
  const id = type === 'dshow_input' && toText(settings.audio_device_id);
  return id ? { kind: 'input', id } : null;
}

interface Use {
  key: string;
  release(end: EngineTime): void;
}

/** Decides which devices are listened to: those whose inputs are heard or measured. */
export class Captures {
  private wishes = new Map<Handle, DeviceChoice>();
  private captures = new Map<string, DeviceCapture>();
  private uses = new Map<Handle, Use>();
  private endings = new Set<NodeJS.Timeout>();

  constructor(
    private devices: AudioDevices,
    private open: (handle: Handle, kind: DeviceChoice['kind']) => SoundSink,
  ) {}

  apply(change: Change) {
    if (change.op === 'drop-source') this.wishes.delete(change.handle);
    if (change.op !== 'put-source' || change.state.kind !== 'input') return;
    const wish = deviceOf(change.state);
    if (wish) this.wishes.set(change.handle, wish);
    else this.wishes.delete(change.handle);
  }

  /** The user chose this very device, so that they want to know when it is silent. */
  hasChosenDevice(handle: Handle): boolean {
    const wish = this.wishes.get(handle);
    return wish !== undefined && wish.id !== 'default';
  }

  /** The sink whose sound an input captures, if it does. */
  sinkOf(handle: Handle): string | null {
    const wish = this.wishes.get(handle);
    return wish?.kind === 'output' ? this.devices.findSink(wish.id) : null;
  }

  followDevices() {
    for (const capture of this.captures.values()) capture.follow();
  }

  /** Starts and ends captures as the needs have changed. */
  update(isNeeded: (handle: Handle) => boolean) {
    const keyOf = (handle: Handle) => {
      const wish = this.wishes.get(handle);
      return wish && isNeeded(handle) ? `${wish.kind} ${wish.id}` : null;
    };
    for (const [handle, use] of this.uses) {
      if (use.key === keyOf(handle)) continue;
      this.uses.delete(handle);
      const end = performance.now();
      const timer = setTimeout(() => {
        this.endings.delete(timer);
        use.release(end);
        this.closeUnused();
      }, onItsWayMs);
      this.endings.add(timer);
    }
    for (const [handle, wish] of this.wishes) {
      const key = keyOf(handle);
      if (key === null || this.uses.has(handle)) continue;
      const delayMs = wish.kind === 'output' ? screenDelayMs : 0;
      const capture =
        this.captures.get(key) ?? new DeviceCapture(() => this.devices.find(wish), delayMs);
      this.captures.set(key, capture);
      this.uses.set(handle, { key, release: capture.add(() => this.open(handle, wish.kind)) });
    }
  }

  close() {
    for (const timer of this.endings) clearTimeout(timer);
    for (const capture of this.captures.values()) capture.close();
  }

  private closeUnused() {
    for (const [key, capture] of this.captures) {
      if (capture.isUsed) continue;
      capture.close();
      this.captures.delete(key);
    }
  }
}
