import type { SceneFolderState, SceneNodeState } from './records';

type Nodes = readonly SceneNodeState[];

interface NodeIndex {
  byId: Map<string, SceneNodeState>;
  /** By the folder's id. Those outside of any folder are found under the empty text. */
  children: Map<string, SceneNodeState[]>;
}

const indexes = new WeakMap<Nodes, NodeIndex>();

/** Built once for each list: scenes of a thousand nodes are searched many times a frame. */
function indexOf(nodes: Nodes): NodeIndex {
  const known = indexes.get(nodes);
  if (known) return known;
  const index: NodeIndex = { byId: new Map(), children: new Map() };
  for (const node of nodes) {
    index.byId.set(node.id, node);
    const siblings = index.children.get(node.parentId);
    if (siblings) siblings.push(node);
    else index.children.set(node.parentId, [node]);
  }
  indexes.set(nodes, index);
  return index;
}

export const findNode = (nodes: Nodes, id: string) => indexOf(nodes).byId.get(id);

export const childrenOf = (nodes: Nodes, folderId: string): Nodes =>
  indexOf(nodes).children.get(folderId) ?? [];

/** Everything in the folder at any depth, each folder ahead of what it holds. */
export function nodesBelow(nodes: Nodes, folderId: string): SceneNodeState[] {
  const found = new Set<SceneNodeState>();
  const collect = (id: string) => {
    for (const node of childrenOf(nodes, id)) {
      if (found.has(node) || node.id === folderId) {
        // Folders that hold each other, in a damaged scene.
        const [outer, inner] = [findNode(nodes, id), node] as SceneFolderState[];
        console.warn(`Loop in folders structure detected', ${outer.name} -> ${inner.name}`);
        continue;
      }
      found.add(node);
      collect(node.id);
    }
  };
  collect(folderId);
  return [...found];
}

/** A node's new folder, and the order of all nodes that comes of it. */
export interface Move {
  parentId: string;
  order: string[];
}

/** The node takes along all that it holds. `findIndex` finds its place among the others. */
function move(
  nodes: Nodes,
  nodeId: string,
  parentId: string,
  findIndex: (others: Nodes) => number,
): Move {
  const block = [findNode(nodes, nodeId)!, ...nodesBelow(nodes, nodeId)];
  if (block.some(({ id }) => id === parentId)) {
    throw new Error('The parent id should not be equal the child id');
  }
  const moved = new Set(block);
  const others = nodes.filter(node => !moved.has(node));
  const index = findIndex(others);
  const order = [...others.slice(0, index), ...block, ...others.slice(index)];
  return { parentId, order: order.map(({ id }) => id) };
}

/** It becomes the folder's first node; with an empty id it goes to the top of the scene. */
export function moveInside(nodes: Nodes, nodeId: string, folderId: string): Move {
  return move(nodes, nodeId, folderId, others => others.findIndex(({ id }) => id === folderId) + 1);
}

/** It joins the folder of the node above it, and follows what that one holds. */
export function moveBelow(nodes: Nodes, nodeId: string, aboveId: string): Move {
  const above = findNode(nodes, aboveId)!;
  const upper = new Set([above, ...nodesBelow(nodes, aboveId)]);
  return move(
    nodes,
    nodeId,
    above.parentId,
    others => others.findLastIndex(node => upper.has(node)) + 1,
  );
}

export function moveAbove(nodes: Nodes, nodeId: string, belowId: string): Move {
  const { parentId } = findNode(nodes, belowId)!;
  return move(nodes, nodeId, parentId, others => others.findIndex(({ id }) => id === belowId));
}

/**
 * The wanted order as far as the folders allow it. Nodes that it leaves out come first: they are newer
 * than the order, which a command may have noted long ago.
 */
export function arrange(nodes: Nodes, wanted: readonly string[]): string[] {
  const ranks = new Map(wanted.map((id, index) => [id, index]));
  const rank = (node: SceneNodeState) => ranks.get(node.id) ?? -1;
  const arranged = new Set<string>();
  const add = (folderId: string) => {
    for (const { id } of childrenOf(nodes, folderId).toSorted((a, b) => rank(a) - rank(b))) {
      arranged.add(id);
      add(id);
    }
  };
  add('');
  // Those that no way from the top leads to, in a damaged scene.
  for (const { id } of nodes) arranged.add(id);
  return [...arranged];
}
