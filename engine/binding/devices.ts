import type { DeviceList } from '../protocol';
import { copyPlain } from './plain';
import type { ListEntry } from './properties';

export interface Device {
  id: string;
  description: string;
}

const defaultDevice: Device = { id: 'default', description: 'Default' };

/** The engine process looks for devices in the background; every question is answered from memory. */
let known: DeviceList | null = null;

export function setDevices(devices: DeviceList) {
  known = devices;
}

const withDefault = (devices: Device[] = []): Device[] => [
  devices.find(device => device.id === defaultDevice.id) ?? defaultDevice,
  ...devices.filter(device => device.id !== defaultDevice.id),
];

export const inputAudioDevices = () => copyPlain(withDefault(known?.inputAudio));
export const outputAudioDevices = () => copyPlain(withDefault(known?.outputAudio));
export const videoDevices = (): Device[] =>
  (known?.video ?? []).map(({ id, description }) => ({ id, description }));

/**
 * Entries for a property that chooses a device. Until the devices are known the chosen one is offered
 * as well: the studio replaces a choice that isn't offered, and the user's microphone would be lost.
 */
export function deviceEntries(devices: Device[], chosen: unknown): ListEntry[] {
  const entries = devices.map(({ id, description }) => ({ name: description, value: id }));
  const isUnknown =
    typeof chosen === 'string' && chosen && !devices.some(({ id }) => id === chosen);
  return known || !isUnknown ? entries : [...entries, { name: chosen, value: chosen }];
}

const commonResolutions = ['1920x1080', '1280x720', '960x540', '640x480', '640x360'];

/** Sizes that a camera offers; the common ones for one that doesn't say. */
export function cameraResolutions(deviceId: unknown): string[] {
  if (!deviceId) return [];
  const camera = known?.video.find(device => device.id === deviceId);
  return camera?.resolutions?.length ? [...camera.resolutions] : commonResolutions;
}
