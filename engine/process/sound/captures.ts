import { isSoundOnly, type SoundSink } from 'engine/process/parts';
import type { Change, Handle } from 'engine/protocol';
import { DeviceCapture } from './device-capture';
import type { AudioDevices, DeviceKind } from './devices';

interface Wish {
  kind: DeviceKind;
  id: string;
}

interface Use {
  key: string;
  release(): void;
}

/** Decides which devices are listened to: those whose inputs are heard or measured. */
export class Captures {
  private wishes = new Map<Handle, Wish>();
  private captures = new Map<string, DeviceCapture>();
  private uses = new Map<Handle, Use>();

  constructor(
    private devices: AudioDevices,
    private open: (handle: Handle) => SoundSink,
  ) {}

  apply(change: Change) {
    if (change.op === 'drop-source') this.wishes.delete(change.handle);
    if (change.op !== 'put-source' || change.state.kind !== 'input') return;
    if (!isSoundOnly(change.state)) return;
    const { type, settings } = change.state;
    const id = typeof settings.device_id === 'string' ? settings.device_id : 'default';
    this.wishes.set(change.handle, { kind: type.includes('output') ? 'output' : 'input', id });
  }

  /** Starts and ends captures as the needs have changed. */
  update(isNeeded: (handle: Handle) => boolean) {
    const keyOf = (handle: Handle) => {
      const wish = this.wishes.get(handle);
      return wish && isNeeded(handle) ? `${wish.kind} ${wish.id}` : null;
    };
    for (const [handle, use] of this.uses) {
      if (use.key === keyOf(handle)) continue;
      use.release();
      this.uses.delete(handle);
    }
    for (const [handle, wish] of this.wishes) {
      const key = keyOf(handle);
      if (key === null || this.uses.has(handle)) continue;
      const capture = this.captures.get(key) ?? new DeviceCapture(this.devices, wish.id, wish.kind);
      this.captures.set(key, capture);
      this.uses.set(handle, { key, release: capture.add(() => this.open(handle)) });
    }
    for (const [key, capture] of this.captures) {
      if (capture.isUsed) continue;
      capture.close();
      this.captures.delete(key);
    }
  }

  close() {
    this.update(() => false);
  }
}
