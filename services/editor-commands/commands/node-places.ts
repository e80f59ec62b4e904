import type { Selection } from 'services/selection';
import { getDefined } from 'util/defined';

/** Returns what puts the nodes back into the folders where they are now, and the scene into its order. */
export function notePlaces(selection: Selection): () => void {
  const scene = getDefined(selection.getScene());
  const order = scene.getNodesIds();
  const places = selection.getRootNodes().map(({ id, parentId }) => ({ id, parentId }));
  return () => {
    for (const { id, parentId } of places) scene.getNode(id)?.setParent(parentId);
    scene.setNodesOrder(order);
  };
}
