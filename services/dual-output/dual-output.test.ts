import type { SceneCollectionsService } from 'services/scene-collections';
import { type Studio, startStudio } from 'services/scenes/studio.fixture';
import { beforeAll, expect, test } from 'vitest';

let studio: Studio;

beforeAll(async () => {
  studio = await startStudio();
});

test('knows the partners of a scene and which canvases are shown', () => {
  const { scene, dualOutput } = studio;
  const [wide, tall] = (['horizontal', 'vertical'] as const).map(display =>
    scene.createAndAddSource(display, 'color_source', {}, { display }),
  );
  expect(dualOutput.views).toMatchObject({ hasSceneNodeMaps: false, showVerticalDisplay: false });
  expect(dualOutput.views.getNodeDisplay(tall.id)).toBe('horizontal');

  const collections = studio.getService<SceneCollectionsService>('SceneCollectionsService');
  collections.createNodeMapEntry(scene.id, wide.id, tall.id);
  const { views } = dualOutput;
  expect(views.getNodeDisplay(tall.id)).toBe('vertical');
  expect([wide, tall, scene].map(({ id }) => views.getDualOutputNodeId(id))).toEqual([
    tall.id,
    wide.id,
    undefined,
  ]);
  expect([views.hasNodeMap(), views.hasNodeMap('other')]).toEqual([true, false]);
  tall.setVisibility(false);
  expect(views.getIsHorizontalVisible(wide.id)).toBe(true);
  expect(views.getIsVerticalVisible(wide.id)).toBe(false);

  dualOutput.toggleDualOutputMode(true);
  expect(scene.getSourceSelectorNodes().map(({ id }) => id)).toEqual([wide.id]);
  dualOutput.toggleDisplay(true, 'vertical');
  expect(scene.getSourceSelectorNodes().map(({ id }) => id)).toEqual([wide.id]);
  dualOutput.toggleDisplay(false, 'horizontal');
  expect(scene.getSourceSelectorNodes().map(({ id }) => id)).toEqual([tall.id]);
  dualOutput.toggleDualOutputMode(false);
  expect(scene.getSourceSelectorNodes().map(({ id }) => id)).toEqual([wide.id]);
});
