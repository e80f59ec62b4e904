import { Subject } from 'rxjs';
import { Inject, Service } from 'services/core';
import type { SceneNodeMap } from 'services/dual-output';
import type { ScenesService } from 'services/scenes';
import { getOS } from 'services/utils/operating-system';
import type { VideoSettingsService } from 'services/video-settings';
import { v4 as uuid } from 'uuid';
import type { SceneCollectionEntry, SceneNodeMaps } from './manifest';
import type { SceneCollectionsStateService } from './state';

export type { SceneCollectionEntry, SceneNodeMaps } from './manifest';
export { SceneCollectionsStateService } from './state';

/** The user's scenes on disk. They are not kept yet: every run starts with an empty scene. */
export class SceneCollectionsService extends Service {
  @Inject('SceneCollectionsStateService') private stateService!: SceneCollectionsStateService;
  @Inject() private scenesService!: ScenesService;
  @Inject() private videoSettingsService!: VideoSettingsService;

  collectionInitialized = new Subject<void>();
  /** Emits before the scenes of a collection make way for another one's. */
  collectionWillSwitch = new Subject<void>();
  collectionSwitched = new Subject<SceneCollectionEntry>();

  get collections() {
    return this.stateService.collections;
  }

  get activeCollection() {
    return this.stateService.activeCollection;
  }

  get sceneNodeMaps() {
    return this.stateService.sceneNodeMaps;
  }

  async initialize() {
    const id = uuid();
    this.stateService.ADD_COLLECTION(id, 'Scenes', new Date().toISOString(), getOS(), true);
    this.stateService.SET_ACTIVE_COLLECTION(id);
    this.scenesService.createScene('Scene', { makeActive: true });
    this.collectionInitialized.next();
  }

  async deinitialize() {}

  enableAutoSave() {}

  async disableAutoSave() {}

  initNodeMaps(sceneNodeMaps?: SceneNodeMaps) {
    this.videoSettingsService.validateVideoContext();
    this.stateService.initNodeMaps(sceneNodeMaps);
  }

  createNodeMapEntry(sceneId: string, horizontalNodeId: string, verticalNodeId: string) {
    this.stateService.createNodeMapEntry(sceneId, horizontalNodeId, verticalNodeId);
  }

  removeNodeMapEntry(horizontalNodeId: string, sceneId: string) {
    this.stateService.removeNodeMapEntry(horizontalNodeId, sceneId);
  }

  removeNodeMap(sceneId: string) {
    this.stateService.removeNodeMap(sceneId);
  }

  restoreNodeMap(sceneId: string, nodeMap: SceneNodeMap = {}) {
    this.stateService.initNodeMaps({ ...this.sceneNodeMaps, [sceneId]: nodeMap });
  }
}
