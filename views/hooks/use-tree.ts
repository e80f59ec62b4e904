import { useMemo } from 'react';

export interface TreeNode {
  key: string;
  children?: TreeNode[];
}

/** A drop as the tree control reports it. */
export interface TreeDrop {
  node: TreeNode & { pos: string; expanded?: boolean };
  dragNode: { key: string };
  dropPosition: number;
  dropToGap: boolean;
}

function findList(list: TreeNode[], key: string): { list: TreeNode[]; index: number } | null {
  for (const [index, node] of list.entries()) {
    if (node.key === key) return { list, index };
    const found = node.children && findList(node.children, key);
    if (found) return found;
  }
  return null;
}

/** The list after a drag and drop. With `onlyLeaves` nothing is ever put into another node. */
export function sortTree(onlyLeaves: boolean, drop: TreeDrop, current: TreeNode[]): TreeNode[] {
  const sorted = [...current];
  const from = findList(sorted, drop.dragNode.key);
  if (!from) return sorted;
  const [dragged] = from.list.splice(from.index, 1);
  const target = findList(sorted, drop.node.key);
  if (!target) {
    from.list.splice(from.index, 0, dragged); // dropped onto itself or into its own children
    return sorted;
  }

  // -1 above the target, 0 onto it, 1 below it
  const position = drop.dropPosition - Number(drop.node.pos.split('-').at(-1));
  const node = target.list[target.index];
  const intoOpenNode = !!node.children?.length && drop.node.expanded && position === 1;
  if (!onlyLeaves && (!drop.dropToGap || intoOpenNode)) {
    node.children ??= [];
    node.children.unshift(dragged);
  } else {
    target.list.splice(position === -1 ? target.index : target.index + 1, 0, dragged);
  }
  return sorted;
}

export function useTree(onlyLeaves = false) {
  return useMemo(
    () => ({
      treeSort: (drop: TreeDrop, current: TreeNode[]) => sortTree(onlyLeaves, drop, current),
    }),
    [onlyLeaves],
  );
}
