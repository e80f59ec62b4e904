import { Inject } from 'services/core';
import type { SceneCollectionsService } from '..';
import type { SceneNodeMaps } from '../manifest';
import { Node } from './node';

/** Which nodes of the two canvases belong together. */
export class NodeMapNode extends Node<{ sceneNodeMaps?: SceneNodeMaps }> {
  readonly schemaVersion = 1;

  @Inject() private sceneCollectionsService!: SceneCollectionsService;

  async save() {
    const { sceneNodeMaps } = this.sceneCollectionsService;
    this.data = sceneNodeMaps ? { sceneNodeMaps: structuredClone(sceneNodeMaps) } : {};
  }

  async load() {
    const { sceneNodeMaps } = this.data;
    if (sceneNodeMaps) this.sceneCollectionsService.initNodeMaps(sceneNodeMaps);
  }
}
