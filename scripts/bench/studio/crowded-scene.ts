/*
 * Fills a new active scene through the services of a started window. The ten sources are created
 * first, and the items then take them in turn, so item 10 shows source 0 again.
 */
import type { Scene, ScenesService } from 'services/scenes';
import type { SourcesService } from 'services/sources';
import type { startWindow } from './window';

/** A scene with many small items of ten sources, each added by itself. */
export function fillScene(
  { getService }: Awaited<ReturnType<typeof startWindow>>,
  itemCount: number,
): Scene {
  const scenes = getService<ScenesService>('ScenesService');
  const sources = getService<SourcesService>('SourcesService');
  const scene = scenes.createScene('Scene', { makeActive: true });
  const shown = Array.from(
    { length: 10 },
    (_, index) =>
      sources.createSource(`Source ${index}`, 'color_source', { width: 20, height: 20 })!.sourceId,
  );
  for (let index = 0; index < itemCount; index++) {
    // The steps scatter the items inside 1900 by 1060: item 52 lies at 24, 636.
    scene.addSource(shown[index % shown.length], {
      initialTransform: { position: { x: (index * 37) % 1900, y: (index * 53) % 1060 } },
    });
  }
  return scene;
}
