import { OS } from 'services/utils/operating-system';
import type { ServerId } from '../manifest';
import { parseCollection } from '../nodes';
import { listParts } from '../nodes/list-parts';
import type { ListedCollection, ServerCollection } from '../server-api';

/** A record of the server that may take the place of a file. */
export interface Download extends Required<ServerCollection> {
  operatingSystem: OS;
}

export const isServerId = (id: unknown): id is ServerId =>
  typeof id === 'number' || (typeof id === 'string' && id !== '');

/** False when either is no time. */
export const isSameTime = (time: string, other = '') => Date.parse(time) === Date.parse(other);

/** What a list lacks is taken for deleted, so one with rubbish in it doesn't count at all. */
export function checkList<Listed extends ListedCollection>(list: Listed[] | undefined): Listed[] {
  if (Array.isArray(list) && list.every(record => isServerId(record?.id))) return list;
  throw new Error('The answer has no list of collections');
}

/** Nothing for a text that is no collection with a scene. */
function readRoot(text: string) {
  try {
    const root = parseCollection(text);
    listParts(root); // throws for a part that is missing
    return root.data.scenes.data.items.length > 0 ? root : undefined;
  } catch {
    return undefined;
  }
}

export const isCollection = (text: string) => readRoot(text) !== undefined;

/** Nothing for what is no collection; the log then says so. */
export function checkDownload(record: ServerCollection): Download | undefined {
  const { id, name, data = '', last_updated_at } = record;
  const root = readRoot(data);
  if (!root || typeof name !== 'string' || !isSameTime(last_updated_at, last_updated_at)) {
    console.warn(`The server's copy ${id} is no scene collection, and is skipped`);
    return undefined;
  }
  const operatingSystem = root.data.operatingSystem ?? OS.Windows;
  return { id, name, data, last_updated_at, operatingSystem };
}
