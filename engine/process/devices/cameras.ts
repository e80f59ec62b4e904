import { execFile } from 'node:child_process';
import { readdir, readFile } from 'node:fs/promises';
import type { DeviceList } from 'engine/protocol';

type Camera = DeviceList['video'][number];

/** Cameras of this machine, and the stand-ins of a test. Only what stands here is ever opened. */
export class Cameras {
  private known = new Map<string, Camera | null>();

  constructor(private readonly testDevices: Record<string, string[]> = {}) {}

  async list(): Promise<Camera[]> {
    const folder = '/sys/class/video4linux';
    const names = await readdir(folder).catch(() => []);
    // All at once: the studio waits for this list when it starts.
    const found = await Promise.all(
      names.sort().map(async name => {
        const description = await readFile(`${folder}/${name}/name`, 'utf8').catch(() => name);
        const key = `${name} ${description}`;
        const known = this.known.get(key);
        const camera = known === undefined ? await describe(`/dev/${name}`, description) : known;
        return [key, camera] as const;
      }),
    );
    this.known = new Map(found);
    const tests = Object.keys(this.testDevices).map(id => ({ id, description: id }));
    return [...found.flatMap(([, camera]) => camera ?? []), ...tests];
  }

  /** What ffmpeg needs to open it; null for a camera that isn't there. */
  async find(id: string, resolution: string): Promise<string[] | null> {
    const test = Object.hasOwn(this.testDevices, id) ? this.testDevices[id] : null;
    if (test) return ['-re', ...test];
    if (!(await this.list()).some(camera => camera.id === id)) return null;
    const size = /^\d+x\d+$/.test(resolution) ? ['-video_size', resolution] : [];
    return ['-f', 'v4l2', ...size, '-i', id];
  }
}

/** Null for a device that gives no pictures: many cameras have a second one for other data. */
async function describe(id: string, description: string): Promise<Camera | null> {
  const command = ['-hide_banner', '-f', 'v4l2', '-list_formats', 'all', '-i', id];
  const text = await new Promise<string>(resolve => {
    // It lists them as an error, since it then has nothing to do.
    execFile('ffmpeg', command, { timeout: 5000 }, (_error, _output, errors) => resolve(errors));
  });
  if (!/(Raw|Compressed)\s*:/.test(text)) return null;
  const area = (size: string) => size.split('x').reduce((product, side) => product * +side, 1);
  const resolutions = [...new Set(text.match(/\b\d+x\d+\b/g))].sort((a, b) => area(b) - area(a));
  return { id, description: description.trim(), resolutions };
}
