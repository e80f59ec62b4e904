// Every public resource, under the name by which other programs address it.

export { GameOverlayService } from './game-overlay';
export {
  AudioService,
  AudioSource,
  CustomizationService,
  NotificationsService,
  PerformanceService,
  SelectionService,
  StreamingService,
  TransitionsService,
} from './lent';
export { RecentEventsService } from './recent-events';
export { SceneCollectionsService } from './scene-collections';
export { SceneItem, SceneItemFolder, SceneNode } from './scene-nodes';
export { Scene, ScenesService } from './scenes';
export { Selection } from './selection';
export { Source, SourcesService } from './sources';
