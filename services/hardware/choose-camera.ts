import type { Input, ListEntry } from 'obs-api';
import { getServiceInstance } from 'services/core';
import { getCaptureTypes } from './capture-types';
import type { DefaultHardwareService } from './default-hardware';

/** What a list among the input's properties offers. */
export const listChoices = (input: Input, property: string): ListEntry[] =>
  input.properties?.get(property)?.details.items ?? [];

/** The device for a new camera source: the user's webcam, else the first there is. Worker only. */
export function chooseCamera(input: Input): ListEntry['value'] | undefined {
  const devices = listChoices(input, getCaptureTypes().cameraSetting);
  if (devices.length === 0) return undefined;
  const { state } = getServiceInstance<DefaultHardwareService>('DefaultHardwareService');
  return state.defaultVideoDevice || devices.find(({ value }) => value)?.value;
}
