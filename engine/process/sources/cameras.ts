import { readdir, readFile } from 'node:fs/promises';
import type { DeviceList } from 'engine/protocol';

/** Cameras of this machine, and the stand-ins of a test. */
export async function listCameras(
  testDevices: Record<string, string[]> = {},
): Promise<DeviceList['video']> {
  const folder = '/sys/class/video4linux';
  const names = await readdir(folder).catch(() => []);
  const cameras = names.sort().map(async name => ({
    id: `/dev/${name}`,
    description: (await readFile(`${folder}/${name}/name`, 'utf8').catch(() => name)).trim(),
  }));
  const tests = Object.keys(testDevices).map(id => ({ id, description: id }));
  return [...(await Promise.all(cameras)), ...tests];
}
