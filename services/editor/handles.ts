import { handleRadius, type Point } from 'util/item-geometry';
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

/** By so much the mouse can miss a handle outside of its item, in pixels of the page. */
const catchMargin = 4;

/**
 * Where the mouse catches a handle of an item that covers the area, by the size of a pixel of the page in
 * canvas units. Inside, a small item keeps room to be dragged.
 */
export function getCatchArea({ position }: Handle, covered: Rect, pagePixel: number): Area {
  const radius = handleRadius * pagePixel;
  const outside = radius + catchMargin * pagePixel;
  const findRange = (start: number, size: number, place: number): [number, number] => {
    const inside = Math.min(radius, size / 4);
    if (place === 0) return [start - outside, start + inside];
    if (place === 1) return [start + size - inside, start + size + outside];
    const half = Math.min(radius, size / 8);
    return [start + size / 2 - half, start + size / 2 + half];
  };
  const [left, right] = findRange(covered.x, covered.width, position.x);
  const [top, bottom] = findRange(covered.y, covered.height, position.y);
  return { x: left, y: top, width: right - left, height: bottom - top };
}

export const isOver = ({ x, y }: Point, area: Area): boolean =>
  x >= area.x && x <= area.x + area.width && y >= area.y && y <= area.y + area.height;
