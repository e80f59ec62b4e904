import { isPlainObject, isRecord } from 'util/records';
import { GuestCamNode } from './guest-cam';
import { HotkeysNode } from './hotkeys';
import { type NodeTable, parse, saved } from './node';
import { NodeMapNode } from './node-map';
import { RootNode } from './root';
import { SceneFiltersNode } from './scene-filters';
import { SceneItemsNode } from './scene-items';
import { ScenesNode } from './scenes';
import { SourcesNode } from './sources';
import { TransitionsNode } from './transitions';

const collectionNodes: NodeTable = {
  RootNode,
  NodeMapNode,
  SourcesNode,
  ScenesNode,
  SceneItemsNode,
  TransitionsNode,
  TransitionNode: TransitionsNode,
  HotkeysNode,
  SceneFiltersNode,
  GuestCamNode,
};

/** Control programs could once give anything as a name, such as a record that holds one. */
const toName = (value: unknown): string =>
  isRecord(value) ? toName(value.name) : String(value ?? '');

/** Scenes, sources and all else that has a name stand in lists. */
function mendName(entry: unknown) {
  if (isPlainObject(entry) && 'name' in entry) entry.name = toName(entry.name);
  return entry;
}

export function parseCollection(text: string): RootNode {
  const root = parse(text, collectionNodes, mendName);
  if (!(root instanceof RootNode)) throw new Error('The file holds no scene collection');
  return root;
}

/** What the studio holds now. */
export const collectCollection = () => saved(new RootNode(), undefined);

/** The text of a collection file; without a root, for what the studio holds now. */
export async function serializeCollection(root?: RootNode): Promise<string> {
  return JSON.stringify(root ?? (await collectCollection()), null, 2);
}
