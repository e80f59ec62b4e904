import { isFolder } from 'services/scenes/records';
import { isRecord } from 'util/records';
import type { SceneNodeMaps } from '../manifest';
import { isId } from '../nodes/is-id';
import { SceneSourceNode } from './scene-source-node';
import { SlotsNode, type SlotsRecord } from './slots';

export interface StoredScene {
  slots: SlotsNode;
  name: string;
  sceneId: string;
}

const mostScenes = 500;
/** With those of the scenes in it, as often as they are shown: a few lines can describe billions. */
const mostNodesInScene = 5000;

export const areScenes = (records: unknown): records is StoredScene[] =>
  Array.isArray(records) &&
  records.every(
    record =>
      isId(record?.sceneId) &&
      typeof record.name === 'string' &&
      record.slots instanceof SlotsNode &&
      Array.isArray(record.slots.data.items),
  ) &&
  new Set(records.map(({ sceneId }) => sceneId)).size === records.length;

/** A partner that is missing is made under the id that the map gives it. */
export const areNodeMaps = (maps: unknown) =>
  isRecord(maps) &&
  Object.values(maps).every(map => {
    if (!isRecord(map)) return false;
    const ids = Object.values(map);
    return ids.every(isId) && new Set(ids).size === ids.length;
  });

/** Takes out the pairs of which their scene has neither node: the studio would remember all of them. */
export function dropForeignPairs(maps: SceneNodeMaps, scenes: StoredScene[]) {
  const slotsByScene = new Map(scenes.map(({ sceneId, slots }) => [sceneId, slots.data.items]));
  for (const [sceneId, map] of Object.entries(maps)) {
    const ids = new Set(slotsByScene.get(sceneId)?.map(record => record?.id));
    for (const [id, partnerId] of Object.entries(map)) {
      if (!ids.has(id) && !ids.has(partnerId)) delete map[id];
    }
  }
}

/** Each would be loaded, and drawn for each frame. */
export function areTooMany(scenes: StoredScene[]): boolean {
  if (scenes.length > mostScenes) return true;
  const byId = new Map(scenes.map(({ sceneId, slots }) => [sceneId, slots.data.items]));
  const counts = new Map<string, number>();
  const countIn = (record: SlotsRecord) =>
    !isFolder(record) && record.content instanceof SceneSourceNode
      ? count(record.content.data.sceneId)
      : 0;
  function count(sceneId: string): number {
    if (!counts.has(sceneId)) {
      // For a scene that holds itself, which the load refuses.
      counts.set(sceneId, 0);
      const records = byId.get(sceneId)?.filter(isRecord) ?? [];
      counts.set(
        sceneId,
        records.reduce((sum, record) => sum + 1 + countIn(record), 0),
      );
    }
    return counts.get(sceneId)!;
  }
  return scenes.some(({ sceneId }) => count(sceneId) > mostNodesInScene);
}
