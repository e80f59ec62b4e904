import type { SceneItem } from 'services/scenes';
import type { Point } from 'util/item-geometry';
import { CanvasContentNode, type CanvasData, type ContentContext } from './content-node';

/** A scene inside a scene. */
export class SceneSourceNode extends CanvasContentNode<CanvasData & { sceneId: string }> {
  readonly sourceType = 'scene';

  async save({ sceneItem }: ContentContext) {
    this.data = { sceneId: sceneItem.sourceId, ...this.measureCanvas(sceneItem) };
  }

  async load({ sceneItem }: ContentContext) {
    const input = sceneItem.getObsInput();
    input.update(input.settings);
  }

  /** A scene is as large as its canvas: so many times as large as it was at the save. */
  getGrowth(sceneItem: SceneItem): Point {
    const { width, height } = this.measureCanvas(sceneItem);
    return { x: width / this.data.width, y: height / this.data.height };
  }
}
