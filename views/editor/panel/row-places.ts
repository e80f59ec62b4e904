import type { TreeDrop } from 'views/hooks/use-tree';

export interface RowEntry {
  key: string;
  isLeaf: boolean;
  children?: RowEntry[];
}

/** -1 is above a row, 1 below it, and 0 in it. */
export type DropSide = -1 | 0 | 1;

export interface RowDrop extends TreeDrop {
  node: TreeDrop['node'] & { isLeaf: boolean };
  /** The dragged row and all rows in it. */
  dragNodesKeys: string[];
}

export interface RowPlace {
  entry: RowEntry;
  /** Its index among its siblings, after those of the folders around it. */
  path: number[];
}

export function findPlaces(entries: RowEntry[]): Map<string, RowPlace> {
  const places = new Map<string, RowPlace>();
  const add = (siblings: RowEntry[], above: number[]) => {
    siblings.forEach((entry, index) => {
      const path = [...above, index];
      places.set(entry.key, { entry, path });
      if (entry.children) add(entry.children, path);
    });
  };
  add(entries, []);
  return places;
}

export const listKeys = ({ key, children = [] }: RowEntry): string[] => [
  key,
  ...children.flatMap(listKeys),
];

/** `height` tells where the pointer is in the row, from 0 at its top to 1. */
export function chooseSide(entry: RowEntry, isOpen: boolean, height: number): DropSide {
  if (entry.isLeaf) return height < 0.5 ? -1 : 1;
  if (height < 0.25) return -1;
  // The gap below an open folder lies above its first row.
  return height < 0.75 || (isOpen && entry.children?.length) ? 0 : 1;
}

export function reportDrop(dragged: RowEntry, { entry, path }: RowPlace, side: DropSide): RowDrop {
  return {
    node: { key: entry.key, isLeaf: entry.isLeaf, pos: path.join('-') },
    dropPosition: path.at(-1)! + side,
    dropToGap: side !== 0,
    dragNode: { key: dragged.key },
    dragNodesKeys: listKeys(dragged),
  };
}
