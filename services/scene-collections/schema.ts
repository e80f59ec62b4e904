/*
 * Boils the text of a collection down to the ids, names, types and channels in it, and derives the
 * published type from that result.
 */
import type { SceneCollectionEntry } from './manifest';
import { parseCollection } from './nodes';

/** What other programs are told of a collection without loading it. */
export function summarizeCollection({ id, name }: SceneCollectionEntry, text: string) {
  const { scenes, sources } = parseCollection(text).data;
  return {
    id,
    name,
    scenes: scenes.data.items.map(({ id, name, sceneItems }) => ({
      id,
      name,
      sceneItems: sceneItems.data.items.map(node => ({
        sceneItemId: node.id,
        sourceId: node.sceneNodeType === 'folder' ? undefined : node.sourceId,
      })),
    })),
    sources: sources.data.items.map(({ id, name, type, channel }) => ({ id, name, type, channel })),
  };
}

/**
 * Inferred, so a field added to or dropped from the summary changes this type too.
 */
export type SceneCollectionSchema = ReturnType<typeof summarizeCollection>;
