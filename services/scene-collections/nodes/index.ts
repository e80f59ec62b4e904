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

export function parseCollection(text: string): RootNode {
  const root = parse(text, collectionNodes);
  if (!(root instanceof RootNode)) throw new Error('The file holds no scene collection');
  return root;
}

/** The text of a collection file for what the studio holds now. */
export async function serializeCollection(): Promise<string> {
  return JSON.stringify(await saved(new RootNode(), undefined), null, 2);
}
