import { beforeEach, expect, test } from 'vitest';
import { type Studio, startStudio } from './studio.fixture';

let studio: Studio;

beforeEach(async () => {
  studio = await startStudio();
});

test('starts', () => {
  expect(studio.scenes.state.displayOrder).toEqual([studio.scene.id]);
  const item = studio.scene.createAndAddSource('Red', 'color_source', {});
  expect(item.name).toBe('Red');
  console.log(JSON.stringify(studio.scenes.state, null, 1));
});
