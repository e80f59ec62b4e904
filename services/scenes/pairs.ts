import { getServiceInstance } from 'services/core';
import type { SceneCollectionsService } from 'services/scene-collections';
import type { Selection } from 'services/selection';

/** For nodes that are removed, or to be as if they had never been made. */
export function forgetPairs(sceneId: string, nodeIds: string[]) {
  const collections = getServiceInstance<SceneCollectionsService>('SceneCollectionsService');
  const getPairs = () => Object.entries(collections.sceneNodeMaps?.[sceneId] ?? {});
  const ids = new Set(nodeIds);
  const pairs = getPairs().filter(pair => pair.some(id => ids.has(id)));
  for (const [horizontalId] of pairs) collections.removeNodeMapEntry(horizontalId, sceneId);
  if (pairs.length > 0 && getPairs().length === 0) collections.removeNodeMap(sceneId);
}

/** Without them, the next load would make the nodes again for the partners that have stayed. */
export function removeWithPartners(selection: Selection) {
  const removed = selection.withPartners();
  removed.remove();
  forgetPairs(removed.sceneId, removed.getIds());
}
