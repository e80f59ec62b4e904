import type { Bitmap } from '../compositor/bitmap';
import type { Compositor } from '../compositor/compositor';
import type { MediaStreams } from '../media/media-streams';
import type { EngineTime } from '../parts';
import type { Deinterlacer } from './deinterlacer';
import { LivePicture } from './live-picture';

const againAfterMs = 3000;
/** What the system says of a camera for which its bus has no room beside those that are open. */
const busIsFull = 'No space left on device';

interface DeviceUser {
  onSize(width: number, height: number): void;
  /** The device doesn't work, or no longer; it is tried again as long as someone uses it. */
  onFailure(reason: string): void;
}

export interface UsedDevice {
  picture(time: EngineTime, deinterlacer: Deinterlacer | null): Bitmap | null;
  release(): void;
}

/** What opens a device; null when it isn't there. */
type FindInput = () => Promise<string[] | null>;

/** Devices in use: one command for each, however many sources show it. */
export class LiveDevices {
  /** They can't all be open at the same time. */
  areCrowded = false;
  private readonly devices = new Map<string, SharedDevice>();

  constructor(
    private readonly compositor: Compositor,
    private readonly media: MediaStreams,
    private readonly onCrowded: () => void,
  ) {}

  use(name: string, find: FindInput, user: DeviceUser): UsedDevice {
    let device = this.devices.get(name);
    if (!device) {
      device = new SharedDevice(this.compositor, this.media, find, reason => this.learn(reason));
      this.devices.set(name, device);
    }
    const shared = device;
    shared.add(user);
    return {
      picture: (...asked) => shared.picture(...asked),
      release: () => {
        if (!shared.remove(user)) return;
        if (this.devices.get(name) === shared) this.devices.delete(name);
      },
    };
  }

  private learn(reason: string) {
    if (this.areCrowded || !reason.includes(busIsFull)) return;
    this.areCrowded = true;
    this.onCrowded();
  }
}

class SharedDevice {
  private readonly users = new Set<DeviceUser>();
  private live: LivePicture | null = null;
  private size: [number, number] | null = null;
  private timer: NodeJS.Timeout | null = null;

  constructor(
    private readonly compositor: Compositor,
    private readonly media: MediaStreams,
    private readonly find: FindInput,
    private readonly onFailure: (reason: string) => void,
  ) {
    this.open();
  }

  add(user: DeviceUser) {
    this.users.add(user);
    if (this.size) user.onSize(...this.size);
  }

  /** True when nobody is left. */
  remove(user: DeviceUser): boolean {
    this.users.delete(user);
    if (this.users.size > 0) return false;
    if (this.timer) clearTimeout(this.timer);
    this.live?.close();
    this.live = null;
    return true;
  }

  picture(...asked: Parameters<UsedDevice['picture']>): Bitmap | null {
    return this.live?.picture(...asked) ?? null;
  }

  private async open() {
    const input = await this.find().catch(() => null);
    if (this.users.size === 0) return;
    if (!input) {
      this.fail('It is not there');
      return;
    }
    this.live = new LivePicture(
      this.compositor,
      this.media,
      input,
      (width, height) => {
        this.size = [width, height];
        for (const user of this.users) user.onSize(width, height);
      },
      reason => this.fail(reason),
    );
  }

  private fail(reason: string) {
    this.live?.close();
    this.live = null;
    this.size = null;
    for (const user of this.users) user.onFailure(reason);
    this.timer = setTimeout(() => this.open(), againAfterMs).unref();
    this.onFailure(reason);
  }
}
