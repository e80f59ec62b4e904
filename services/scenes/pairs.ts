import { getServiceInstance } from 'services/core';
import type { SceneCollectionsService } from 'services/scene-collections';

/** What is then done to one of these nodes leaves its former partner alone. */
export function forgetPairs(sceneId: string, nodeIds: string[]) {
  const collections = getServiceInstance<SceneCollectionsService>('SceneCollectionsService');
  const pairs = Object.entries(collections.sceneNodeMaps?.[sceneId] ?? {});
  const ids = new Set(nodeIds);
  const forgotten = pairs.filter(pair => pair.some(id => ids.has(id)));
  if (forgotten.length === 0) return;
  if (forgotten.length === pairs.length) collections.removeNodeMap(sceneId);
  else
    for (const [horizontalId] of forgotten) collections.removeNodeMapEntry(horizontalId, sceneId);
}
