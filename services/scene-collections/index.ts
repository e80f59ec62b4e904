import { Subject } from 'rxjs';
import { Service } from 'services/core';

/** The user's scenes on disk. They are not kept yet: every run starts with an empty scene. */
export class SceneCollectionsService extends Service {
  collectionInitialized = new Subject<void>();

  async initialize() {
    this.collectionInitialized.next();
  }

  async deinitialize() {}

  enableAutoSave() {}

  async disableAutoSave() {}
}
