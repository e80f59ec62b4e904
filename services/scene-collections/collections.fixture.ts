import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { AudioService } from 'services/audio';
import type { HotkeysService } from 'services/hotkeys';
import type { MessageBoxesService } from 'services/message-boxes';
import { startEmptyStudio } from 'services/scenes/studio.fixture';
import type { SourceFiltersService } from 'services/source-filters';
import { makeFolder } from 'test/helpers/folder';
import type { StartOptions } from 'test/helpers/start-record';
import { vi } from 'vitest';
import type { SceneCollectionsService, SceneCollectionsStateService } from '.';

/** Every service, in a studio that has started on the data of `userData`, and keeps its collections there. */
export async function startCollections(userData = makeFolder(), options: StartOptions = {}) {
  const studio = await startEmptyStudio(() => [vi.importActual('app-services')], {
    ...options,
    paths: { userData },
  });
  const { getService } = studio;
  const collections = getService<SceneCollectionsService>('SceneCollectionsService');
  const { fileWrites } = await import('util/file-writes');
  const { serializeCollection } = await import('./nodes');
  await collections.initialize();
  await fileWrites.flush();

  const folder = join(userData, 'SceneCollections');
  return {
    ...studio,
    userData,
    collections,
    manifest: getService<SceneCollectionsStateService>('SceneCollectionsStateService'),
    audio: getService<AudioService>('AudioService'),
    filters: getService<SourceFiltersService>('SourceFiltersService'),
    hotkeys: getService<HotkeysService>('HotkeysService'),
    serialize: serializeCollection,
    flush: () => fileWrites.flush(),
    activeId: () => collections.activeCollection!.id,
    sceneNames: () => studio.scenes.views.scenes.map(({ name }) => name),
    messages: () =>
      getService<MessageBoxesService>('MessageBoxesService').state.boxes.map(box => box.message),
    pathOf: (file: string) => join(folder, file),
    read: (file: string) => readFileSync(join(folder, file), 'utf8'),
    files: () => readdirSync(folder),
  };
}

export type Collections = Awaited<ReturnType<typeof startCollections>>;
