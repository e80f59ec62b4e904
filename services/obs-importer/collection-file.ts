import { readFile } from 'node:fs/promises';
import type { Settings } from 'obs-api';
import type { Point } from 'util/item-geometry';
import { isRecord } from 'util/records';
import type { KeyEntry } from './keys';

export interface FilterEntry {
  id: string;
  versioned_id?: string;
  name: string;
  enabled?: boolean;
  settings?: Settings;
}

export interface ItemEntry {
  /** Of its source or group. */
  name: string;
  id?: number;
  /** Older files have no uuids. */
  source_uuid?: string;
  visible?: boolean;
  locked?: boolean;
  pos?: Point;
  scale?: Point;
  rot?: number;
  /** Where `pos` is on the item. */
  align?: number;
  crop_left?: number;
  crop_top?: number;
  crop_right?: number;
  crop_bottom?: number;
  bounds?: Point;
  bounds_type?: number;
  /** Where the picture is in its bounds. */
  bounds_align?: number;
  blend_type?: string;
  blend_method?: string;
  scale_filter?: string;
}

/** A source, a scene, a group or a device of the mixer. */
export interface SourceEntry {
  id: string;
  versioned_id?: string;
  name: string;
  uuid?: string;
  settings?: Settings & { items?: ItemEntry[] };
  channel?: number;
  deinterlace_mode?: number;
  deinterlace_field_order?: number;
  muted?: boolean;
  /** Silent but for the time that a key of "libobs.push-to-talk" is down. */
  'push-to-talk'?: boolean;
  hotkeys?: Record<string, KeyEntry[]>;
  volume?: number;
  mixers?: number;
  monitoring_type?: number;
  /** In nanoseconds. */
  sync?: number;
  flags?: number;
  filters?: FilterEntry[];
}

interface TransitionEntry {
  id: string;
  name: string;
  settings?: Settings;
}

/** In the order of their channels, which begin with 1. */
export const mixerKeys = [
  'DesktopAudioDevice1',
  'DesktopAudioDevice2',
  'AuxAudioDevice1',
  'AuxAudioDevice2',
  'AuxAudioDevice3',
] as const;

/** What we read of a scene collection of OBS Studio. */
export interface CollectionFile extends Partial<Record<(typeof mixerKeys)[number], SourceEntry>> {
  sources?: SourceEntry[];
  groups?: SourceEntry[];
  name?: string;
  current_scene?: string;
  current_transition?: string;
  scene_order?: { name: string }[];
  /** Those that the user has added to "Cut" and "Fade". */
  transitions?: TransitionEntry[];
  transition_duration?: number;
  resolution?: Point;
}

export async function readCollectionFile(path: string): Promise<CollectionFile> {
  const file: unknown = JSON.parse((await readFile(path, 'utf8')).trim());
  if (!isRecord(file)) throw new Error('The file holds no scene collection');
  return file;
}

/** None where the file has no list. */
export const entriesOf = <Entry>(list: Entry[] | undefined): Entry[] =>
  Array.isArray(list) ? list.filter(isRecord) : [];

export const findGroup = ({ groups }: CollectionFile, { source_uuid: uuid, name }: ItemEntry) =>
  entriesOf(groups).find(group => (uuid && group.uuid ? group.uuid === uuid : group.name === name));

/** "Cut" and "Fade" are in no list. Older files don't say which is in use. */
export function findTransition({
  transitions,
  current_transition: current,
}: CollectionFile): TransitionEntry | undefined {
  const added = entriesOf(transitions);
  if (!current) return added.at(0);
  const builtIn = { id: current === 'Cut' ? 'cut_transition' : 'fade_transition', name: current };
  return added.find(({ name }) => name === current) ?? builtIn;
}
