import { ViewHandler } from 'services/core';
import { isFolder, isItem, type ScenesState } from './records';
import { Scene, type SceneNode } from './scene';
import type { SceneItem } from './scene-item';

/** Lists of scenes follow the order that the user sees, and lists of nodes have the topmost first. */
export class ScenesViews extends ViewHandler<ScenesState> {
  getScene(sceneId: string): Scene | null {
    return this.state.scenes[sceneId] ? new Scene(sceneId) : null;
  }

  get scenes(): Scene[] {
    return this.state.displayOrder.map(id => new Scene(id));
  }

  get activeSceneId(): string {
    return this.state.activeSceneId;
  }

  get activeScene(): Scene | null {
    return this.getScene(this.activeSceneId);
  }

  /** The items that show another scene. */
  sceneSourcesForScene(sceneId: string): SceneItem[] {
    return (this.getSceneItemsBySceneId(sceneId) ?? []).filter(({ type }) => type === 'scene');
  }

  getSceneItems(): SceneItem[] {
    return this.scenes.flatMap(scene => scene.getItems());
  }

  getSceneItem(itemId: string): SceneItem | null {
    const node = this.getSceneNode(itemId);
    return node && isItem(node) ? node : null;
  }

  getSceneItemsBySceneId(sceneId: string): SceneItem[] | undefined {
    return this.getScene(sceneId)?.getItems();
  }

  getSceneNodesBySceneId(sceneId: string): SceneNode[] | undefined {
    return this.getScene(sceneId)?.getNodes();
  }

  getSceneItemsBySourceId(sourceId: string): SceneItem[] {
    return this.scenes.flatMap(scene =>
      scene.items.filter(item => item.sourceId === sourceId).map(({ id }) => scene.getItem(id)!),
    );
  }

  getSceneNode(nodeId: string): SceneNode | null {
    for (const scene of this.scenes) {
      const node = scene.getNode(nodeId);
      if (node) return node;
    }
    return null;
  }

  /** A folder, which needs its scene's id, is visible with anything in it. */
  getNodeVisibility(nodeId: string, sceneId?: string): boolean {
    const node = this.getSceneNode(nodeId);
    if (!node) return false;
    if (isFolder(node))
      return node.sceneId === sceneId && node.getNestedItems().some(it => it.visible);
    return node.visible;
  }
}
