import { randomNumbers, seed } from 'util/random-numbers.fixture';
import { beforeEach, expect, test } from 'vitest';
import { findDifferences } from './consistency.fixture';
import { createSteps } from './random-steps.fixture';
import { type Studio, startStudio } from './studio.fixture';

let studio: Studio;

beforeEach(async () => {
  studio = await startStudio();
});

test('the comparison sees what only one side has changed', () => {
  const scene = studio.scenes.createScene('Scene');
  const [lower, upper] = ['Lower', 'Upper'].map(name =>
    scene.createAndAddSource(name, 'color_source'),
  );
  expect(findDifferences(studio)).toEqual([]);
  scene.getObsScene().moveItem(0, 1);
  expect(findDifferences(studio)).toHaveLength(1);
  scene.getObsScene().moveItem(0, 1);
  upper.getObsSceneItem().rotation = 1;
  lower.getObsInput().release();
  expect(findDifferences(studio)).toHaveLength(2);
});

test.each([false, true])(
  'whatever is done, the engine and the records describe the same scenes, dual output: %s',
  isDual => {
    studio.dualOutput.toggleDualOutputMode(isDual);
    if (isDual) studio.dualOutput.convertSingleOutputToDualOutputCollection();
    const step = createSteps(studio, randomNumbers(seed));
    const done: string[] = [];
    for (let count = 0; count < (Number(process.env.STEPS) || 600); count++) {
      const at = `with SEED=${seed}, after ${done.slice(-5).join(', ')}`;
      try {
        done.push(step());
      } catch (error) {
        throw new Error(`A step failed ${at}`, { cause: error });
      }
      expect(findDifferences(studio), `${at}, ${done.at(-1)}`).toEqual([]);
    }
  },
);
