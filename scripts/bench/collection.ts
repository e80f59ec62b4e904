import { openFolders, save } from './studio/folders';
import { withLargeCollection } from './studio/large-collection';
import { median } from './studio/median';

const rounds = 10;

/** Runs in the page. Each switch has a change to save. */
const switchScenes = `(async () => {
  const collections = sm.getResource('SceneCollectionsService');
  const ids = [await collections.actions.return.duplicate('Scenes'), collections.activeCollection.id];
  const [switches, holds] = [[], []];
  for (let round = 0; round < ${rounds}; round++) {
    sm.getResource('ScenesService').views.activeScene.setName('Before switch ' + round);
    const start = performance.now();
    await collections.actions.return.load(ids[round % 2]);
    switches.push(performance.now() - start);
    await new Promise(resolve => setTimeout(resolve, 700));
    holds.push(await ${save});
  }
  return { switches, holds };
})()`;

/**
 * Opens 1,000 items in 50 folders on both canvases, from the call until the editor shows them. What
 * else is said of large collections has its goal beside it.
 */
async function run() {
  const both = await openFolders(1000, 5, true);
  const one = await openFolders(1000, 5);
  const many = await openFolders(5000, 1);
  const { switches, holds } = await withLargeCollection(({ studio }) =>
    studio.evaluate<Record<string, number[]>>('main', switchScenes),
  );
  const tell = ({ first, blocked, longestBlock, save }: typeof both) =>
    `the first time ${first.toFixed(0)} ms; the window stands still for ${blocked.toFixed(0)} ms, at most ${longestBlock.toFixed(0)} (goal 200); a save holds the worker for ${save.toFixed(0)} ms (goal 50)`;
  return {
    figure: both.usual,
    notes: [
      tell(both),
      `without dual output ${one.usual.toFixed(0)} ms (goal 1000), ${tell(one)}`,
      `5,000 items ${many.usual.toFixed(0)} ms (goal 5000)`,
      `between 1,000 items in 20 scenes, until the call's answer, ${median(switches).toFixed(0)} ms (goal 750), at most ${Math.max(...switches).toFixed(0)}; a save holds the worker for ${median(holds).toFixed(0)} ms (goal 50)`,
      '200 ms of each are the pause with which the loading mode begins',
    ],
  };
}

export default { name: 'collection', goal: 1000, unit: 'ms', run };
