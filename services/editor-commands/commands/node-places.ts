import type { Selection } from 'services/selection';
import { getDefined } from 'util/defined';

/** Returns what puts the nodes and their partners back into their folders, and the scene into its order. */
export function notePlaces(selection: Selection): () => void {
  const scene = getDefined(selection.getScene());
  const order = scene.getNodesIds();
  // Also what lies in a folder that is among them: its partner can be there without that folder.
  const nodes = selection.withPartners().getNodes();
  const parents = nodes.map(({ id, parentId }) => [id, parentId] as const);
  return () => {
    scene.setParents(parents);
    scene.setNodesOrder(order);
  };
}
