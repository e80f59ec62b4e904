import type { CollectionToolsService } from 'services/collection-tools';
import type { DualOutputService } from 'services/dual-output';
import { startCollections } from 'services/scene-collections/collections.fixture';
import { expect, test } from 'vitest';

test('the chosen collection is converted, whichever is active', async () => {
  const studio = await startCollections();
  const { collections, scenes, getService } = studio;
  const tools = getService<CollectionToolsService>('CollectionToolsService');
  const dual = studio.activeId();
  scenes.views.activeScene!.createAndAddSource('Block', 'color_source');
  getService<DualOutputService>('DualOutputService').convertSingleOutputToDualOutputCollection();
  const neverOpened = await collections.duplicate('Dual');
  const single = (await collections.create({ name: 'Single' })).id;

  for (const id of [dual, neverOpened]) {
    await tools.convertCollection('page', id);
    expect(collections.activeCollection?.name).toMatch(/Converted$/);
    await collections.load(dual);
  }
  await tools.convertCollection('page', single);
  expect(studio.messages()).toEqual([
    expect.stringMatching(/^Successfully converted/),
    expect.stringMatching(/^Successfully converted/),
    '"Single" is not a dual output scene collection.',
  ]);
});
