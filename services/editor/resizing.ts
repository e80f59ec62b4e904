import type { Point } from 'util/item-geometry';
import type { Rect } from 'util/rect';
import { type Crop, ScalableRectangle } from 'util/scalable-rectangle';
import { getAnchor, type Handle } from './handles';

/** In canvas units. What has no size can't be made larger again. */
const smallestSize = 1;

/** Crops leave this many pixels of the source. */
const smallestRest = 2;

/** By how much to scale an area so that the handle comes to lie under the pointer. */
export function getScaleFactors(
  area: Rect,
  handle: Handle,
  pointer: Point,
  keepProportions: boolean,
): Point {
  const anchor = area.getOffsetFromOrigin(getAnchor(handle));
  const factor = (distance: number, size: number) =>
    size > 0 ? Math.max(Math.abs(distance), smallestSize) / size : 1;
  const x = handle.position.x === 0.5 ? null : factor(pointer.x - anchor.x, area.width);
  const y = handle.position.y === 0.5 ? null : factor(pointer.y - anchor.y, area.height);
  if (!keepProportions) return { x: x ?? 1, y: y ?? 1 };
  const both = Math.max(x ?? 0, y ?? 0);
  return { x: both, y: both };
}

/** The crop, and the place for the item, with which the handle of one side lies under the pointer. */
export function cropTo(
  item: ConstructorParameters<typeof ScalableRectangle>[0],
  handle: Handle,
  pointer: Point,
): { crop: Crop; position: Point } {
  const rectangle = new ScalableRectangle(item);
  rectangle.withOrigin(getAnchor(handle), () => {
    const { crop, width, height, scaleX, scaleY } = rectangle;
    const toX = (pointer.x - rectangle.x) / scaleX;
    const toY = (pointer.y - rectangle.y) / scaleY;
    // What is left of the source reaches from the opposite side, which stays, to the pointer.
    const getCrop = (size: number, opposite: number, reach: number) => {
      const most = size - opposite - smallestRest;
      return Math.max(0, Math.min(most, Math.round(most - reach)));
    };
    if (handle.name === 'w') crop.left = getCrop(width, crop.right, -toX);
    if (handle.name === 'e') crop.right = getCrop(width, crop.left, toX);
    if (handle.name === 'n') crop.top = getCrop(height, crop.bottom, -toY);
    if (handle.name === 's') crop.bottom = getCrop(height, crop.top, toY);
  });
  const { x, y, crop } = rectangle;
  return { crop, position: { x, y } };
}
