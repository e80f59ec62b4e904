import type { DeviceList, HardwareFamily } from 'engine/protocol';

/** Tells the engine's model of the test's worker that these are all devices. */
export async function plugIn(devices: Partial<DeviceList>) {
  const { takeReport } = await import('engine/binding/reports');
  const none = { inputAudio: [], outputAudio: [], video: [], screens: [] };
  takeReport({ report: 'devices', devices: { ...none, ...devices } });
}

export const plugInCamera = (id: string, resolutions: string[] = []) =>
  plugIn({ video: [{ id, description: id, resolutions }] });

/** These cards are all that can encode. */
export async function plugInEncoders(working: HardwareFamily[]) {
  const { takeReport } = await import('engine/binding/reports');
  takeReport({ report: 'hardware-encoders', working, late: [] });
}
