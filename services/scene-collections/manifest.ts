import type { SceneNodeMap } from 'services/dual-output';
import { getOS, OS } from 'services/utils/operating-system';
import { isRecord } from 'util/records';

/** By the id of the scene: which nodes of the two canvases belong together. */
export type SceneNodeMaps = Record<string, SceneNodeMap>;

export type ServerId = number | string;

export interface SceneCollectionEntry {
  /** Names the file. */
  id: string;
  /** Several collections can have the same. */
  name: string;
  /** When it was last changed, renamed or deleted, in ISO 8601. */
  modified: string;
  /** The studio made it by itself, because there was none to load. */
  auto: boolean;
  operatingSystem: OS;
  /** The entry stays, hidden, until the server has deleted its copy. */
  deleted: boolean;
  /** The manager asks for a name at once. */
  needsRename: boolean;
  serverId?: ServerId;
  /** The maker's id of the user who has that copy. */
  owner?: number;
  /** The `modified` that the server's copy is known to have had. With any other there is an unsent change. */
  lastInStep?: string;
  /** The `modified` that was sent last. Whether it has arrived may not be known. */
  lastSent?: string;
  /** The `modified` up to which nothing was changed but links of the media backup. */
  asLinked?: string;
  /** Until the user is told: the name of the other computer's version, beside which this one goes on. */
  splitFrom?: string;
  /** Of an `auto` one: the `modified` that it had before anybody worked on it. */
  asMade?: string;
  sceneNodeMaps?: SceneNodeMaps;
}

export interface SceneCollectionsManifest {
  activeId: string | null;
  /** The newest first. */
  collections: SceneCollectionEntry[];
}

/** Fills the gaps that older versions left. Nothing for what is no manifest at all. */
export function checkAndRecoverManifest(parsed: unknown): SceneCollectionsManifest | undefined {
  if (!isRecord(parsed) || !Array.isArray(parsed.collections)) return undefined;
  const collections = (parsed.collections as (SceneCollectionEntry | null)[])
    .filter((entry): entry is SceneCollectionEntry => typeof entry?.id === 'string')
    .map(entry => ({
      ...entry,
      deleted: entry.deleted ?? false,
      modified: entry.modified ?? new Date().toISOString(),
    }));
  return { activeId: typeof parsed.activeId === 'string' ? parsed.activeId : null, collections };
}

/** The server has it, with its latest change. */
export const isInStep = ({ modified, lastInStep }: SceneCollectionEntry) => modified === lastInStep;

/** No user has changed it since it was in step. */
export const isUnedited = (entry: SceneCollectionEntry) =>
  isInStep(entry) || entry.modified === entry.asLinked;

/** Linux has the source types of Windows, so each loads the other's collections. */
export function isLoadable({ operatingSystem }: { operatingSystem: OS }): boolean {
  return (operatingSystem === OS.Mac) === (getOS() === OS.Mac);
}
