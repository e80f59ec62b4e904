import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { DeviceList } from 'engine/protocol';

const run = promisify(execFile);

export type DeviceKind = 'input' | 'output';
type Lists = Pick<DeviceList, 'inputAudio' | 'outputAudio'>;

interface Listed {
  id: string;
  description: string;
}

const monitor = { suffix: '.monitor', description: /^Monitor of / };

/** Asks ffmpeg itself, so that only what it can open is offered. A system without any gives none. */
async function readSources(system: 'pulse' | 'alsa'): Promise<Listed[]> {
  const options = { timeout: 5000, env: { ...process.env, LC_ALL: 'C.UTF-8' } };
  const { stdout } = await run('ffmpeg', ['-hide_banner', '-sources', system], options).catch(
    () => ({
      stdout: '',
    }),
  );
  return [...stdout.matchAll(/^[* ]\s*(\S+) \[(.*?)\](?: \(.*\))?$/gm)].map(
    ([, id, description]) => ({ id, description }),
  );
}

/** Microphones, and what the system plays. Everything that ffmpeg opens comes from these lists. */
export class AudioDevices {
  private system: 'pulse' | 'alsa' | null = null;
  private lists: Promise<Lists> | null = null;

  constructor(private testDevices: Record<string, string[]> = {}) {}

  /** Asks the system anew. */
  list(): Promise<Lists> {
    this.lists = this.readLists();
    return this.lists;
  }

  /** What to tell ffmpeg to open a device; null when none of that name was listed last. */
  async find(id: string, kind: DeviceKind): Promise<string[] | null> {
    const test = Object.hasOwn(this.testDevices, id) ? this.testDevices[id] : null;
    if (test) return ['-re', ...test];

    const lists = await (this.lists ?? this.list());
    const exists = id === 'default' ? this.system !== null : isListed(lists, id, kind);
    if (!exists) return null;
    if (this.system === 'alsa') return kind === 'input' ? ['-f', 'alsa', '-i', id] : null;
    const output = id === 'default' ? '@DEFAULT_MONITOR@' : id + monitor.suffix;
    return ['-f', 'pulse', '-i', kind === 'input' ? id : output];
  }

  private async readLists(): Promise<Lists> {
    const pulse = await readSources('pulse');
    const alsa = pulse.length > 0 ? [] : await readSources('alsa');
    const cards = alsa.filter(({ id }) => id.startsWith('sysdefault:'));
    this.system = pulse.length > 0 ? 'pulse' : cards.length > 0 ? 'alsa' : null;

    const isMonitor = ({ id }: Listed) => id.endsWith(monitor.suffix);
    const test = Object.keys(this.testDevices).map(id => ({ id, description: id }));
    return {
      inputAudio: [...pulse.filter(source => !isMonitor(source)), ...cards, ...test],
      outputAudio: [
        ...pulse.filter(isMonitor).map(({ id, description }) => ({
          id: id.slice(0, -monitor.suffix.length),
          description: description.replace(monitor.description, ''),
        })),
        ...test,
      ],
    };
  }
}

const isListed = ({ inputAudio, outputAudio }: Lists, id: string, kind: DeviceKind) =>
  (kind === 'input' ? inputAudio : outputAudio).some(device => device.id === id);
