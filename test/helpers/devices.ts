import type { DeviceList } from 'engine/protocol';

/** Tells the engine's model of the test's worker that these are all devices. */
export async function plugIn(devices: Partial<DeviceList>) {
  const { setDevices } = await import('engine/binding/devices');
  setDevices({ inputAudio: [], outputAudio: [], video: [], ...devices });
}

export const plugInCamera = (id: string, resolutions: string[] = []) =>
  plugIn({ video: [{ id, description: id, resolutions }] });
