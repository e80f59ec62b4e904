import { setAccount } from 'test/helpers/account';
import { waitFor } from 'test/helpers/studio';
import { sleep } from 'util/time';
import { colourSource, describeCollection, list, times, withCollections } from './large-collection';
import { median } from './median';
import { isEditorUsable } from './usable-editor';

const itemsPerFolder = 20;

function describeNodes(itemCount: number, display: string) {
  const items = times(itemCount, number => ({
    sceneNodeType: 'item',
    id: `${display} ${number}`,
    sourceId: `source ${number}`,
    display,
    x: (number * 37) % 1900,
    y: (number * 53) % 1060,
  }));
  const folders = times(itemCount / itemsPerFolder, number => ({
    sceneNodeType: 'folder',
    id: `${display} folder ${number}`,
    name: `Folder ${number}`,
    display,
    childrenIds: items
      .slice(number * itemsPerFolder, (number + 1) * itemsPerFolder)
      .map(({ id }) => id),
  }));
  return [...items, ...folders];
}

/** One scene whose items, each of a source of its own, lie in folders; with dual output on both canvases. */
function describeFolders(itemCount: number, hasDualOutput = false) {
  const horizontal = describeNodes(itemCount, 'horizontal');
  const vertical = hasDualOutput ? describeNodes(itemCount, 'vertical') : [];
  const pairs = vertical.map(({ id }, index) => [horizontal[index].id, id]);
  const sceneItems = list('SceneItemsNode', [...horizontal, ...vertical]);
  const nodeMap = {
    schemaVersion: 1,
    nodeType: 'NodeMapNode',
    sceneNodeMaps: hasDualOutput ? { scene: Object.fromEntries(pairs) } : undefined,
  };
  return describeCollection(
    times(itemCount, number => colourSource(`source ${number}`, { width: 20, height: 20 })),
    [{ id: 'scene', name: 'Scene', sceneItems }],
    { dualOutputMode: hasDualOutput, nodeMap },
  );
}

const isTopFolderShown = (itemCount: number) => `${isEditorUsable} &&
  [...document.querySelectorAll('[data-row]')]
    .some(row => row.textContent === 'Folder ${itemCount / itemsPerFolder - 1}')`;

/**
 * Runs in the page: from the call until the whole editor is there, with the first picture and the rows.
 * How long the window stands still shows in the timer that comes latest.
 */
const open = (id: string, itemCount: number) => `(async () => {
  const start = performance.now();
  let [last, opened, blocked] = [start, 0, 0];
  const loading = sm.getResource('SceneCollectionsService').actions.return.load('${id}');
  while (!opened || last < opened + 1000) {
    await new Promise(resolve => setTimeout(resolve, 4));
    const now = performance.now();
    blocked = Math.max(blocked, now - last);
    last = now;
    if (!opened && ${isTopFolderShown(itemCount)}) opened = now;
  }
  await loading;
  return { time: opened - start, blocked };
})()`;

/**
 * Runs in the page. How long a save holds the worker shows in the slowest of the calls that are sent to
 * it meanwhile, one after the other.
 */
export const save = `(async () => {
  const scenes = sm.getResource('ScenesService');
  scenes.views.activeScene.setName('Before save ' + performance.now());
  let isSaved = false;
  let longest = 0;
  sm.getResource('SceneCollectionsService').actions.return.save().finally(() => { isSaved = true; });
  while (!isSaved) {
    const asked = performance.now();
    await scenes.actions.return.canRemoveScene();
    longest = Math.max(longest, performance.now() - asked);
  }
  return longest;
})()`;

/** Opens such a collection in the whole studio, each time from a small one. */
export function openFolders(itemCount: number, rounds: number, hasDualOutput = false) {
  const small = itemsPerFolder;
  const collections = {
    small: describeFolders(small),
    large: describeFolders(itemCount, hasDualOutput),
  };
  return withCollections(collections, async ({ studio }) => {
    await waitFor('the editor', () => studio.evaluate('main', isTopFolderShown(small)));
    if (hasDualOutput) await setAccount(studio);
    const openings: number[] = [];
    const blocks: number[] = [];
    const saves: number[] = [];
    const measure = async (id: string, count: number) => {
      await sleep(1000);
      const { time, blocked } = await studio.evaluate<Record<string, number>>(
        'main',
        open(id, count),
      );
      blocks.push(blocked);
      return time;
    };
    for (let round = 0; round < rounds; round++) {
      openings.push(await measure('large', itemCount));
      saves.push(await studio.evaluate<number>('main', save));
      await measure('small', small);
    }
    return {
      first: openings[0],
      usual: median(openings),
      blocked: median(blocks),
      longestBlock: Math.max(...blocks),
      save: median(saves),
    };
  });
}
