import type { Scene } from 'services/scenes';
import { forgetPairs } from 'services/scenes/pairs';

/** Undoes the making of nodes. */
export function takeBack(scene: Scene, nodeIds: string[]) {
  scene.getSelection(nodeIds).remove();
  forgetPairs(scene.id, nodeIds);
}
