import { withLargeCollection } from './studio/large-collection';
import { median } from './studio/median';

const rounds = 10;

/**
 * Runs in the page. Each switch has a change to save. How long a save holds the worker shows in the
 * slowest of the calls that are sent to it meanwhile, one after the other.
 */
const measure = `(async () => {
  const collections = sm.getResource('SceneCollectionsService');
  const scenes = sm.getResource('ScenesService');
  const ids = [await collections.actions.return.duplicate('Scenes'), collections.activeCollection.id];
  const [switches, holds] = [[], []];
  for (let round = 0; round < ${rounds}; round++) {
    scenes.views.activeScene.setName('Before switch ' + round);
    const start = performance.now();
    await collections.actions.return.load(ids[round % 2]);
    switches.push(performance.now() - start);
    await new Promise(resolve => setTimeout(resolve, 700));

    scenes.views.activeScene.setName('Before save ' + round);
    let isSaved = false;
    let longest = 0;
    collections.actions.return.save().finally(() => { isSaved = true; });
    while (!isSaved) {
      const asked = performance.now();
      await scenes.actions.return.canRemoveScene();
      longest = Math.max(longest, performance.now() - asked);
    }
    holds.push(longest);
  }
  return { switches, holds };
})()`;

/** A switch between two collections of 1,000 items, from the window's call to its answer. */
const run = () =>
  withLargeCollection(async ({ studio }) => {
    const { switches, holds } = await studio.evaluate<Record<string, number[]>>('main', measure);
    return {
      figure: median(switches),
      notes: [
        `the slowest of ${rounds}: ${Math.max(...switches).toFixed(0)} ms; 200 ms of each are the loading mode's pause`,
        `a save holds the worker for ${median(holds).toFixed(0)} ms, at most ${Math.max(...holds).toFixed(0)} ms (goal 50)`,
      ],
    };
  });

export default { name: 'collection', goal: 750, unit: 'ms', run };
