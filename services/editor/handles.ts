import type { Point } from 'util/item-geometry';
import type { Area, Rect } from 'util/rect';

/** One of the eight points by which a selected item is resized and cropped. */
export interface Handle {
  name: 'nw' | 'n' | 'ne' | 'e' | 'se' | 's' | 'sw' | 'w';
  /** Its relative position on the item: 0, 0.5 or 1 on each axis. In the middle of an axis, that one stays. */
  position: Point;
  cursor: string;
}

export const handles: Handle[] = [
  { name: 'nw', position: { x: 0, y: 0 }, cursor: 'nwse-resize' },
  { name: 'n', position: { x: 0.5, y: 0 }, cursor: 'ns-resize' },
  { name: 'ne', position: { x: 1, y: 0 }, cursor: 'nesw-resize' },
  { name: 'e', position: { x: 1, y: 0.5 }, cursor: 'ew-resize' },
  { name: 'se', position: { x: 1, y: 1 }, cursor: 'nwse-resize' },
  { name: 's', position: { x: 0.5, y: 1 }, cursor: 'ns-resize' },
  { name: 'sw', position: { x: 0, y: 1 }, cursor: 'nesw-resize' },
  { name: 'w', position: { x: 0, y: 0.5 }, cursor: 'ew-resize' },
];

export const isCorner = ({ position }: Handle): boolean => position.x !== 0.5 && position.y !== 0.5;

/** The point that stays where it is while the handle moves. */
export const getAnchor = ({ position }: Handle): Point => ({
  x: 1 - position.x,
  y: 1 - position.y,
});

/** The square around a handle of an item that covers the area. */
export function getHandleArea(handle: Handle, covered: Rect, radius: number): Area {
  const { x, y } = covered.getOffsetFromOrigin(handle.position);
  return { x: x - radius, y: y - radius, width: 2 * radius, height: 2 * radius };
}

/** In canvas units. The engine draws the handles by the same rule. */
export function getHandleRadius(
  { baseWidth, baseHeight }: { baseWidth: number; baseHeight: number },
  scaleFactor: number,
): number {
  const [long, short] = [Math.max(baseWidth, baseHeight), Math.min(baseWidth, baseHeight)];
  return (5 * scaleFactor * long) / short;
}

export const isOver = ({ x, y }: Point, area: Area, border = 0): boolean =>
  x >= area.x - border &&
  x <= area.x + area.width + border &&
  y >= area.y - border &&
  y <= area.y + area.height + border;
