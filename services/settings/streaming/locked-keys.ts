import { isSealed } from 'services/secrets/sealing';
import type { CustomDestinationRecord } from './records';

/** Its key is locked: it gets no stream, and waits for a run that can open it, or for another key. */
export const isLocked = ({ locked, streamKey }: CustomDestinationRecord) =>
  Boolean(locked && !streamKey);

/** As this run can use it. No server gets a sealed text for a key. */
export function setAside(destination: CustomDestinationRecord): CustomDestinationRecord {
  const { streamKey = '', enabled } = destination;
  if (!isSealed(streamKey)) return destination;
  return { ...destination, streamKey: '', enabled: false, locked: { streamKey, enabled } };
}

/** As it is stored. */
export function restore(destination: CustomDestinationRecord): CustomDestinationRecord {
  const { locked, ...others } = destination;
  return isLocked(destination) ? { ...others, ...locked } : others;
}
