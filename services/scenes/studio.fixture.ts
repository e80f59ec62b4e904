import { startWorker } from 'services/core/worker.fixture';
import type { DualOutputService } from 'services/dual-output';
import type { I18nService } from 'services/i18n';
import type { ScenesService } from 'services/scenes';
import type { SelectionService } from 'services/selection';
import type { SourcesService } from 'services/sources';
import type { TransitionsService } from 'services/transitions';
import type { VideoSettingsService } from 'services/video-settings';
import { vi } from 'vitest';

/** The services of scenes with the engine's model, without its process, and with one empty scene. */
export async function startStudio() {
  const { getService, sent } = await startWorker(() => [
    vi.importActual('app-services'),
    import('services/settings').then(({ SettingsService }) => ({ SettingsService })),
    import('services/video-settings').then(({ VideoSettingsService }) => ({
      VideoSettingsService,
    })),
  ]);
  getService<I18nService>('I18nService').load();
  const studio = {
    obs: await import('obs-api'),
    sent,
    getService,
    scenes: getService<ScenesService>('ScenesService'),
    sources: getService<SourcesService>('SourcesService'),
    selection: getService<SelectionService>('SelectionService'),
    transitions: getService<TransitionsService>('TransitionsService'),
    videoSettings: getService<VideoSettingsService>('VideoSettingsService'),
    dualOutput: getService<DualOutputService>('DualOutputService'),
  };
  const scene = studio.scenes.createScene('Scene', { makeActive: true });
  return { ...studio, scene };
}

export type Studio = Awaited<ReturnType<typeof startStudio>>;
