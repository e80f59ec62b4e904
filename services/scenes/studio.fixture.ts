import type { AudioService } from 'services/audio';
import { startWorker } from 'services/core/worker.fixture';
import type { DualOutputService } from 'services/dual-output';
import type { I18nService } from 'services/i18n';
import type { SceneCollectionsStateService } from 'services/scene-collections';
import type { ScenesService } from 'services/scenes';
import type { SelectionService } from 'services/selection';
import type { SourceFiltersService } from 'services/source-filters';
import type { SourcesService } from 'services/sources';
import type { TransitionsService } from 'services/transitions';
import { OS } from 'services/utils/operating-system';
import type { VideoSettingsService } from 'services/video-settings';
import type { StartOptions } from 'test/helpers/start-record';

export const loadSceneServices = (): Promise<object>[] => [
  import('services/audio'),
  import('services/customization'),
  import('services/dual-output'),
  import('services/guest-cam'),
  import('services/hardware'),
  import('services/hosts'),
  import('services/hotkeys'),
  import('services/i18n'),
  import('services/incremental-rollout'),
  import('services/key-listener'),
  import('services/markers'),
  import('services/media-backup'),
  import('services/navigation'),
  import('services/page-holds'),
  import('services/platform-apps'),
  import('services/scene-collections'),
  import('services/scenes'),
  import('services/selection'),
  import('services/settings'),
  import('services/settings/streaming'),
  import('services/source-filters'),
  import('services/sources'),
  import('services/signals-manager'),
  import('services/streaming'),
  import('services/transitions'),
  import('services/usage-statistics'),
  import('services/user'),
  import('services/video'),
  import('services/video-encoding-optimizations'),
  import('services/video-settings'),
  import('services/widgets'),
  import('services/windows'),
];

/** The services of scenes with the engine's model, without its process, and without any scene. */
export async function startEmptyStudio(loadMore: () => Promise<object>[], options?: StartOptions) {
  const worker = await startWorker(() => [...loadSceneServices(), ...loadMore()], options);
  const { getService } = worker;
  getService<I18nService>('I18nService').load();
  return {
    obs: await import('obs-api'),
    ...worker,
    scenes: getService<ScenesService>('ScenesService'),
    sources: getService<SourcesService>('SourcesService'),
    audio: getService<AudioService>('AudioService'),
    filters: getService<SourceFiltersService>('SourceFiltersService'),
    selection: getService<SelectionService>('SelectionService'),
    transitions: getService<TransitionsService>('TransitionsService'),
    videoSettings: getService<VideoSettingsService>('VideoSettingsService'),
    dualOutput: getService<DualOutputService>('DualOutputService'),
  };
}

/** The same with one empty scene. Tests of further services load them on top. */
export async function startStudio(
  loadMore: () => Promise<object>[] = () => [],
  options?: StartOptions,
) {
  const studio = await startEmptyStudio(loadMore, options);
  // The scene belongs to a collection that is never saved.
  const manifest = studio.getService<SceneCollectionsStateService>('SceneCollectionsStateService');
  manifest.ADD_COLLECTION('collection', 'Scenes', new Date().toISOString(), OS.Linux);
  manifest.SET_ACTIVE_COLLECTION('collection');
  const scene = studio.scenes.createScene('Scene', { makeActive: true });
  return { ...studio, scene };
}

export type Studio = Awaited<ReturnType<typeof startStudio>>;
