import { Subject } from 'rxjs';
import { Inject, Service } from 'services/core';
import type { SceneNodeMap } from 'services/dual-output';
import type { ScenesService } from 'services/scenes';

interface SceneCollection {
  /** By the id of the scene: which nodes of the two canvases belong together. */
  sceneNodeMaps?: Record<string, SceneNodeMap>;
}

/** The user's scenes on disk. They are not kept yet: every run starts with an empty scene. */
export class SceneCollectionsService extends Service {
  @Inject() private scenesService!: ScenesService;

  collectionInitialized = new Subject<void>();
  /** Emits before the scenes of a collection make way for another one's. */
  collectionWillSwitch = new Subject<void>();
  activeCollection: SceneCollection | null = null;

  async initialize() {
    this.scenesService.createScene('Scene', { makeActive: true });
    this.collectionInitialized.next();
  }

  async deinitialize() {}

  enableAutoSave() {}

  async disableAutoSave() {}
}
