import { Inject } from 'services/core';
import type * as internal from 'services/scene-collections';
import { Expensive, Fallback, Singleton } from '../markers';

/** Making or loading a collection holds up the whole studio, so it can't be asked for at any rate. */
@Singleton()
export class SceneCollectionsService {
  @Fallback() @Inject() private sceneCollectionsService!: internal.SceneCollectionsService;

  @Expensive()
  create(options?: internal.SceneCollectionCreateOptions) {
    return this.sceneCollectionsService.create(options);
  }

  @Expensive()
  load(id: string, shouldAttemptRecovery?: boolean) {
    return this.sceneCollectionsService.load(id, shouldAttemptRecovery);
  }

  @Expensive()
  duplicate(name: string, id?: string) {
    return this.sceneCollectionsService.duplicate(name, id);
  }

  @Expensive()
  installOverlay(url: string, name: string) {
    return this.sceneCollectionsService.installOverlay(url, name);
  }

  @Expensive()
  convertDualOutputCollection(assignToHorizontal?: boolean, id?: string) {
    return this.sceneCollectionsService.convertDualOutputCollection(assignToHorizontal, id);
  }
}
