import { getServiceInstance } from 'services/core';
import type { HotkeysService } from 'services/hotkeys';
import { HotkeysNode } from 'services/scene-collections/nodes/hotkeys';
import { saved } from 'services/scene-collections/nodes/node';
import type { ScenesService } from 'services/scenes';
import { addNodes, recordNodes } from 'services/scenes/node-records';
import type { Selection } from 'services/selection';
import type { Source } from 'services/sources';
import { getDefined } from 'util/defined';
import { SourceReviver } from './source-reviver';

/** Undoes a removal. */
export type BringBack = () => Promise<void>;

const getScenes = () => getServiceInstance<ScenesService>('ScenesService').views;

/** One selection for each scene that shows the source. */
export function selectItemsOf(sourceId: string): Selection[] {
  return getScenes()
    .scenes.map(scene => scene.getSelection(scene.items.filter(item => item.sourceId === sourceId)))
    .filter(selection => selection.getSize() > 0);
}

/**
 * Removes nodes, of one scene for each selection, with their partners and with the sources that nothing
 * shows any more. A source that is always heard goes only when it is named.
 */
export async function removeNodes(selections: Selection[], named?: Source): Promise<BringBack> {
  const removed = selections.map(selection => selection.withPartners());
  const sources = findOrphans(removed).filter(({ sourceId }) => sourceId !== named?.sourceId);
  if (named) sources.push(named);
  const revivers = await Promise.all(sources.map(one => saved(new SourceReviver(one), undefined)));
  const restorers = await Promise.all(removed.map(noteNodes));

  for (const selection of removed) selection.remove();
  if (named && !named.isDestroyed()) named.remove();

  return async () => {
    for (const reviver of revivers) await reviver.load();
    for (const restore of restorers) await restore();
    const hotkeys = getServiceInstance<HotkeysService>('HotkeysService');
    hotkeys.invalidate();
    hotkeys.bindHotkeys();
  };
}

/** The sources that go with these nodes. */
function findOrphans(selections: Selection[]): Source[] {
  const ids = new Set(selections.flatMap(selection => selection.getIds()));
  const staying = getScenes().scenes.flatMap(({ items }) => items.filter(({ id }) => !ids.has(id)));
  const shown = new Set(staying.map(({ sourceId }) => sourceId));
  const sources = selections.flatMap(selection => selection.getSources());
  return [...new Map(sources.map(source => [source.sourceId, source])).values()].filter(
    ({ type, channel, sourceId }) => type !== 'scene' && !channel && !shown.has(sourceId),
  );
}

async function noteNodes(selection: Selection): Promise<BringBack> {
  const scene = getDefined(selection.getScene());
  const order = scene.getNodesIds();
  const records = recordNodes(selection.getNodes());
  const hotkeys = await Promise.all(
    selection.getItems().map(async ({ sceneItemId }) => ({
      owner: { sceneItemId },
      node: await saved(new HotkeysNode(), { sceneItemId }),
    })),
  );
  return async () => {
    addNodes(scene, records);
    scene.setNodesOrder(order);
    for (const { node, owner } of hotkeys) await node.load(owner);
  };
}
