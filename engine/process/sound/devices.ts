import type { DeviceList } from 'engine/protocol';
import { askProgram } from 'util/ask-program';
import { isDeepEqual } from 'util/deep-equal';
import { followServer, readServerDevices, type ServerDevices } from './sound-server';

/** After a look that failed, or that found something new. */
const againAfterMs = 1000;

type DeviceKind = 'input' | 'output';
export type AudioDeviceLists = Pick<DeviceList, 'inputAudio' | 'outputAudio'>;
type Listed = AudioDeviceLists['outputAudio'][number];

/** A device as the user chose it; the id can be "default". */
export interface DeviceChoice {
  kind: DeviceKind;
  id: string;
}

/** How a device is listened to: as a source of the sound server, or as an input of `ffmpeg`. */
export type DeviceAccess = { source: string } | { input: string[] };

/** For a system without a sound server. Asks ffmpeg itself, so that only what it can open is offered. */
async function readCards(): Promise<Listed[]> {
  const command = ['-hide_banner', '-sources', 'alsa'];
  const question = { patienceMs: 5000, env: { ...process.env, LC_ALL: 'C.UTF-8' } };
  const listed = await askProgram('ffmpeg', command, question).catch(() => '');
  const rows = String(listed).matchAll(/^[* ]\s*(sysdefault:\S+) \[(.*?)\](?: \(.*\))?$/gm);
  return [...rows].map(([, id, description]) => ({ id, description }));
}

/** Microphones, and what the system plays. Only what stands in these lists is ever opened. */
export class AudioDevices {
  private server: ServerDevices | null = null;
  private cards: Listed[] = [];
  private reading: Promise<void> = Promise.resolve();
  private nextReading: Promise<void> | null = null;
  /** As its last sign said; null before the first. */
  private isServerThere: boolean | null = null;
  private nextLook: NodeJS.Timeout | undefined;
  private stopFollowing = followServer(isThere => {
    this.isServerThere = isThere;
    void this.refresh();
  });

  /** `onRead` is called after each look at the system. */
  constructor(
    private testDevices: Record<string, string[]> = {},
    private onRead: () => void,
  ) {}

  get lists(): AudioDeviceLists {
    const sources = this.server?.sources ?? [];
    const test = Object.keys(this.testDevices).map(id => ({ id, description: id }));
    const microphones = sources.flatMap(({ name, description, monitorOf }) =>
      monitorOf ? [] : { id: name, description },
    );
    const sinks = sources.flatMap(({ description, monitorOf }): Listed[] => {
      if (!monitorOf) return [];
      const isDefault = monitorOf === this.server?.defaultSink && { isDefault: true };
      return [
        { id: monitorOf, description: description.replace(/^Monitor of /, ''), ...isDefault },
      ];
    });
    return {
      inputAudio: [...microphones, ...this.cards, ...test],
      outputAudio: [...sinks, ...test],
    };
  }

  /** Asks the system anew. Whoever asks during a look shares the next one. */
  refresh(): Promise<void> {
    this.nextReading ??= this.reading.then(() => {
      this.nextReading = null;
      this.reading = this.read();
      return this.reading;
    });
    return this.nextReading;
  }

  /** Null while there is no such device. */
  find({ kind, id }: DeviceChoice): DeviceAccess | null {
    if (Object.hasOwn(this.testDevices, id)) return { input: ['-re', ...this.testDevices[id]] };
    if (!this.server) {
      const exists = this.cards.some(card => id === 'default' || card.id === id);
      return exists && kind === 'input' ? { input: ['-f', 'alsa', '-i', id] } : null;
    }
    const source = kind === 'input' ? this.findMicrophone(id) : this.findMonitor(id);
    return source ? { source: source.name } : null;
  }

  /** The server's name for a device that plays; null while there is none. */
  findSink(id: string): string | null {
    return this.findMonitor(id)?.monitorOf ?? null;
  }

  close() {
    clearTimeout(this.nextLook);
    this.stopFollowing();
  }

  /** When the last microphone goes, a server makes the desktop's sound its default input. That is none. */
  private findMicrophone(id: string) {
    const wanted = id === 'default' ? this.server?.defaultSource : id;
    return this.server?.sources.find(({ name, monitorOf }) => name === wanted && !monitorOf);
  }

  private findMonitor(id: string) {
    const wanted = id === 'default' ? this.server?.defaultSink : id;
    return this.server?.sources.find(({ monitorOf }) => monitorOf === wanted);
  }

  private async read() {
    const server = await readServerDevices();
    const isThere = this.isServerThere ?? this.server !== null;
    const hasFailed = server === 'busy' || (!server && isThere);
    // PipeWire chooses its default a moment after a device has come, and doesn't always tell.
    // Looks in between, at what it does tell of the device, can find nothing new.
    if (hasFailed || !isDeepEqual(server, this.server)) {
      clearTimeout(this.nextLook);
      this.nextLook = setTimeout(() => this.refresh(), againAfterMs).unref();
    }
    // Its devices go on meanwhile.
    if (hasFailed) return;
    this.cards = server ? [] : await readCards();
    this.server = server;
    this.onRead();
  }
}
