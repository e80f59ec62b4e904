import { getResource, Inject, ServiceHelper } from 'services/core';
import type { DualOutputService } from 'services/dual-output';
import * as internal from 'services/scenes';
import { Fallback, Singleton } from '../markers';
import { SceneItem, SceneItemFolder } from './scene-nodes';
import { Selection } from './selection';

function onBothCanvases<Node extends internal.SceneNode>(node: Node): Node {
  getResource<DualOutputService>('DualOutputService').createPartnerIfNeeded(node);
  return node;
}

@ServiceHelper('ScenesService')
export class Scene {
  @Fallback() private readonly scene: internal.Scene;

  constructor(sceneId: string) {
    this.scene = new internal.Scene(sceneId);
  }

  isDestroyed(): boolean {
    return this.scene.isDestroyed();
  }

  getNode(nodeId: string): SceneItem | SceneItemFolder | null {
    return this.getItem(nodeId) ?? this.getFolder(nodeId);
  }

  getItem(itemId: string): SceneItem | null {
    const item = this.scene.getItem(itemId);
    return item && new SceneItem(item.sceneId, item.id, item.sourceId);
  }

  getFolder(folderId: string): SceneItemFolder | null {
    const folder = this.scene.getFolder(folderId);
    return folder && new SceneItemFolder(folder.sceneId, folder.id);
  }

  getSelection(nodeIds?: string[]): Selection {
    return new Selection(this.scene.id, nodeIds);
  }

  addSource(...args: Parameters<internal.Scene['addSource']>) {
    return onBothCanvases(this.scene.addSource(...args));
  }

  createAndAddSource(...args: Parameters<internal.Scene['createAndAddSource']>) {
    return onBothCanvases(this.scene.createAndAddSource(...args));
  }

  createFolder(...args: Parameters<internal.Scene['createFolder']>) {
    return onBothCanvases(this.scene.createFolder(...args));
  }
}

@Singleton()
export class ScenesService {
  @Fallback() @Inject() private scenesService!: internal.ScenesService;

  getScene(sceneId: string): Scene | null {
    return this.scenesService.views.getScene(sceneId) && new Scene(sceneId);
  }
}
