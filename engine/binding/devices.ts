import type { DeviceList } from '../protocol';
import { copyPlain } from './plain';
import type { ListEntry } from './properties';
import { userFiles } from './user-files';

export interface Device {
  id: string;
  description: string;
  /** Of a camera: what settings may call it as well. */
  otherNames?: string[];
  /** Of a device that plays: "default" stands for it. */
  isDefault?: boolean;
}

const defaultDevice: Device = { id: 'default', description: 'Default' };
const namesFile = 'devices.json';

/** The engine process looks for devices in the background; every question is answered from memory. */
let known: DeviceList | null = null;
/** By id, also of devices that are away. */
let names: Record<string, unknown> = {};

export function setDevices(devices: DeviceList) {
  known = devices;
  const cameras = devices.video.map(camera => ({ ...camera, id: camera.path ?? camera.id }));
  const listed = [devices.inputAudio, devices.outputAudio, cameras, devices.video].flat();
  names = {
    ...names,
    ...userFiles.readRecord(namesFile),
    ...Object.fromEntries(listed.map(({ id, description }) => [id, description])),
  };
  userFiles.writeRecord(namesFile, names);
}

const withDefault = (devices: Device[] = []): Device[] => [
  devices.find(device => device.id === defaultDevice.id) ?? defaultDevice,
  ...devices.filter(device => device.id !== defaultDevice.id),
];

export const inputAudioDevices = () => copyPlain(withDefault(known?.inputAudio));
export const outputAudioDevices = () => copyPlain(withDefault(known?.outputAudio));

/** Older settings call a camera by its place. One of another kind that has come there since isn't meant. */
const isStillAt = (place: unknown, device: { place?: string; description?: string }) =>
  device.place === place && (names[device.place!] ?? device.description) === device.description;

/** Older settings of a twin tell its socket alone. Another kind of camera there is its neighbour. */
const wasAt = (socket: string, { path, description }: DeviceList['video'][number]) =>
  path === `${socket} (${description})` && names[socket] === description;

/** One that was chosen while it had a twin keeps that name as long as it is plugged in there. */
export const videoDevices = (chosen?: unknown): Device[] =>
  (known?.video ?? []).map(camera => {
    const { id, path, place, description } = camera;
    const sockets = Object.keys(names).filter(name => wasAt(name, camera));
    return {
      id: path && path === chosen ? path : id,
      description,
      otherNames: [isStillAt(place, camera) ? place : undefined, path, ...sockets].filter(
        name => name !== undefined,
      ),
    };
  });

/** The id of the camera or screen that older settings call by its place; null for what is none. */
export function deviceAt(place: unknown): string | null {
  if (!known || typeof place !== 'string') return null;
  const found = [...known.video, ...known.screens].find(device => isStillAt(place, device));
  if (found) return found.id === place ? null : found.id;
  return known.video.find(camera => wasAt(place, camera))?.path ?? null;
}

/**
 * Entries for a property that chooses a device. The chosen one is always offered: the studio replaces
 * a choice that isn't, and whoever unplugs a microphone for a while would lose it.
 */
export function deviceEntries(devices: Device[], chosen: unknown): ListEntry[] {
  const entries = devices.map(({ id, description }) => ({ name: description, value: id }));
  const isAway = typeof chosen === 'string' && chosen && !devices.some(({ id }) => id === chosen);
  if (!isAway) return entries;
  return [...entries, { name: `${names[chosen] ?? chosen} (not connected)`, value: chosen }];
}

const commonResolutions = ['1920x1080', '1280x720', '960x540', '640x480', '640x360'];

/** Sizes that a camera offers; the common ones and the chosen one for a camera that doesn't say. */
export function cameraResolutions(deviceId: unknown, chosen: unknown): string[] {
  if (!deviceId) return [];
  const camera = known?.video.find(({ id, path }) => id === deviceId || path === deviceId);
  if (camera?.resolutions?.length) return [...camera.resolutions];
  const isCommon = !chosen || commonResolutions.includes(String(chosen));
  return isCommon ? commonResolutions : [...commonResolutions, String(chosen)];
}
