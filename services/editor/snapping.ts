import type { Point } from 'util/item-geometry';
import type { Area } from 'util/rect';

interface Edge {
  /** The x of a vertical edge, the y of a horizontal one. */
  depth: number;
  /** Where it begins, along itself. */
  offset: number;
  length: number;
}

type Side = 'left' | 'top' | 'right' | 'bottom';

/** By the side of the dragged area that snaps to them. */
export type SnapTargets = Record<Side, Edge[]>;

const edgesOf = ({ x, y, width, height }: Area): Record<Side, Edge> => ({
  left: { depth: x, offset: y, length: height },
  top: { depth: y, offset: x, length: width },
  right: { depth: x + width, offset: y, length: height },
  bottom: { depth: y + height, offset: x, length: width },
});

/** An area comes to lie inside of the canvas's edges, and beside other areas. */
export function findSnapTargets(canvas: Area | null, others: Area[]): SnapTargets {
  const inside = canvas ? [edgesOf(canvas)] : [];
  const beside = others.map(edgesOf);
  return {
    left: [...inside.map(({ left }) => left), ...beside.map(({ right }) => right)],
    top: [...inside.map(({ top }) => top), ...beside.map(({ bottom }) => bottom)],
    right: [...inside.map(({ right }) => right), ...beside.map(({ left }) => left)],
    bottom: [...inside.map(({ bottom }) => bottom), ...beside.map(({ top }) => top)],
  };
}

/** How far to shift the area so that it snaps to what is nearer than the distance. */
export function snap(area: Area, targets: SnapTargets, distance: number): Point {
  const edges = edgesOf(area);
  const gap = (side: Side) => findGap(edges[side], targets[side]);
  const shift = (first: number, second: number) => {
    const nearer = Math.abs(first) <= Math.abs(second) ? first : second;
    return Math.abs(nearer) < distance ? nearer : 0;
  };
  return { x: shift(gap('left'), gap('right')), y: shift(gap('top'), gap('bottom')) };
}

/** To the nearest target that lies opposite the edge. */
function findGap(edge: Edge, targets: Edge[]): number {
  let nearest = Number.POSITIVE_INFINITY;
  for (const target of targets) {
    const gap = target.depth - edge.depth;
    if (Math.abs(gap) < Math.abs(nearest) && isOpposite(edge, target)) nearest = gap;
  }
  return nearest;
}

const isOpposite = (a: Edge, b: Edge) =>
  a.offset + a.length >= b.offset && b.offset + b.length >= a.offset;
