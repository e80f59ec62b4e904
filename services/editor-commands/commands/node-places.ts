import type { Selection } from 'services/selection';
import { getDefined } from 'util/defined';

/** Returns what puts the nodes and their partners back into their folders, and the scene into its order. */
export function notePlaces(selection: Selection): () => void {
  const scene = getDefined(selection.getScene());
  const order = scene.getNodesIds();
  const roots = selection.withPartners().getRootNodes();
  const parents = roots.map(({ id, parentId }) => [id, parentId] as const);
  return () => {
    scene.setParents(parents);
    scene.setNodesOrder(order);
  };
}
