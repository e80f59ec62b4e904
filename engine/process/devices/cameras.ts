import { execFile } from 'node:child_process';
import { readdir, readFile, realpath } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { DeviceList } from 'engine/protocol';
import { type FrameRates, readFrameRates } from './usb-frame-rates';

type Camera = DeviceList['video'][number];

interface KnownCamera extends Camera {
  /** Sizes that come as raw pictures, and those that come faster, or only, as MJPEG. */
  raw: string[];
  fasterAsMjpeg: string[];
}

/** Cameras of this machine, and the stand-ins of a test. Only what stands here is ever opened. */
export class Cameras {
  private known = new Map<string, KnownCamera | null>();

  /** Tests give another folder in the place of the root. */
  constructor(
    private readonly testDevices: Record<string, string[]> = {},
    private readonly root = '/',
  ) {}

  async list(): Promise<Camera[]> {
    const found = await this.look();
    const tests = Object.keys(this.testDevices).map(id => ({ id, description: id }));
    return [
      ...found.map(({ id, description, resolutions }) => ({ id, description, resolutions })),
      ...tests,
    ];
  }

  /** What ffmpeg needs to open it; null for a camera that isn't there. */
  async find(id: string, resolution: string): Promise<string[] | null> {
    const test = Object.hasOwn(this.testDevices, id) ? this.testDevices[id] : null;
    if (test) return ['-re', ...test];
    const camera = (await this.look()).find(camera => camera.id === id);
    if (!camera) return null;
    const size = /^\d+x\d+$/.test(resolution) ? resolution : null;
    // Without a size it keeps the one that it was last used with.
    const asksForMjpeg = (size ? [size] : camera.raw).some(size =>
      camera.fasterAsMjpeg.includes(size),
    );
    return [
      ...['-f', 'v4l2'],
      ...(asksForMjpeg ? ['-input_format', 'mjpeg'] : []),
      ...(size ? ['-video_size', size] : []),
      ...['-i', id],
    ];
  }

  private async look(): Promise<KnownCamera[]> {
    const folder = join(this.root, 'sys/class/video4linux');
    const names = await readdir(folder).catch(() => []);
    // All at once: the studio waits for this list when it starts.
    const found = await Promise.all(
      names.sort().map(async name => {
        const description = await readFile(join(folder, name, 'name'), 'utf8').catch(() => name);
        const key = `${name} ${description}`;
        const known = this.known.get(key);
        if (known !== undefined) return [key, known] as const;
        const rates = await readRates(join(folder, name, 'device'));
        return [key, await describe(`/dev/${name}`, description.trim(), rates)] as const;
      }),
    );
    this.known = new Map(found);
    return found.flatMap(([, camera]) => camera ?? []);
  }
}

/** Null when it is no USB camera of the usual class. */
async function readRates(device: string): Promise<FrameRates | null> {
  try {
    // Such as "1-2:1.0": the configuration and the interface of the device that it lies in.
    const control = await realpath(device);
    const descriptors = await readFile(join(dirname(control), 'descriptors'));
    return readFrameRates(descriptors, Number(basename(control).split('.').at(-1)));
  } catch {
    return null;
  }
}

/** Null for a device that gives no pictures: many cameras have a second one for other data. */
async function describe(
  id: string,
  description: string,
  rates: FrameRates | null,
): Promise<KnownCamera | null> {
  const command = ['-hide_banner', '-f', 'v4l2', '-list_formats', 'all', '-i', id];
  const text = await new Promise<string>(resolve => {
    // It lists them as an error, since it then has nothing to do.
    execFile('ffmpeg', command, { timeout: 5000 }, (_error, _output, errors) => resolve(errors));
  });
  if (!/(Raw|Compressed)\s*:/.test(text)) return null;
  const sizesOf = (lines: RegExp) => [
    ...new Set(text.match(lines)?.flatMap(line => line.match(/\b\d+x\d+\b/g) ?? [])),
  ];
  const area = (size: string) => size.split('x').reduce((product, side) => product * +side, 1);
  const rateOf = (format: keyof FrameRates, size: string) => rates?.[format].get(size) ?? 0;
  return {
    id,
    description,
    resolutions: sizesOf(/.+/g).sort((a, b) => area(b) - area(a)),
    raw: sizesOf(/Raw\s*:.*/g),
    // USB 2 has no room for large raw pictures at the full rate.
    fasterAsMjpeg: sizesOf(/Compressed\s*:\s*mjpeg\b.*/g).filter(
      size => !rates || rateOf('mjpeg', size) > rateOf('raw', size),
    ),
  };
}
