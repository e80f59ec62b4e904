import {
  type ItemPlacement,
  invertMatrix,
  itemMatrix,
  type Matrix,
  type Point,
  transformPoint,
} from 'util/item-geometry';
import type { Crop } from 'util/scalable-rectangle';
import type { Handle } from './handles';

/** In canvas units. What has no size can't be made larger again. */
const smallestSize = 1;

/** Crops leave this many pixels of the source. */
const smallestRest = 2;

/** By how much to scale about the anchor so that the handle comes from its place to the pointer. */
export function getScaleFactors(
  handle: Handle,
  anchor: Point,
  place: Point,
  pointer: Point,
  keepProportions: boolean,
): Point {
  const factor = (axis: 'x' | 'y') => {
    if (handle.position[axis] === 0.5) return null;
    const size = Math.abs(place[axis] - anchor[axis]);
    return size > 0 ? Math.max(Math.abs(pointer[axis] - anchor[axis]), smallestSize) / size : 1;
  };
  const [x, y] = [factor('x'), factor('y')];
  if (!keepProportions) return { x: x ?? 1, y: y ?? 1 };
  const both = Math.max(x ?? 0, y ?? 0);
  return { x: both, y: both };
}

/** The way out of the source through each of its sides. */
const directions: Record<keyof Crop, Point> = {
  top: { x: 0, y: -1 },
  right: { x: 1, y: 0 },
  bottom: { x: 0, y: 1 },
  left: { x: -1, y: 0 },
};

/** The side of the source that the viewer sees at the handle, however the item is mirrored and turned. */
function findSide({ a, b, c, d }: Matrix, { position }: Handle): keyof Crop {
  const nearness = (side: keyof Crop) => {
    const { x, y } = directions[side];
    const [seenX, seenY] = [a * x + c * y, b * x + d * y];
    const towards = seenX * (position.x - 0.5) + seenY * (position.y - 0.5);
    return towards / Math.hypot(seenX, seenY);
  };
  const sides = Object.keys(directions) as (keyof Crop)[];
  return sides.reduce((best, side) => (nearness(side) > nearness(best) ? side : best));
}

/**
 * The crop with which the side at the handle lies under the pointer, and the place for the item with
 * which the rest of it stays where it is.
 */
export function cropTo(
  item: ItemPlacement & { width: number; height: number },
  handle: Handle,
  pointer: Point,
): { crop: Crop; position: Point } {
  const { width, height } = item;
  const crop = { ...item.crop };
  const matrix = itemMatrix(item);
  const toSource = invertMatrix(matrix);
  if (toSource) {
    const { x, y } = transformPoint(toSource, pointer);
    const side = findSide(matrix, handle);
    // How deep in the source the pointer is, and how deep the opposite side.
    const [depth, end] = {
      top: [y, height - crop.bottom],
      right: [width - x, width - crop.left],
      bottom: [height - y, height - crop.top],
      left: [x, width - crop.right],
    }[side];
    crop[side] = Math.max(0, Math.min(end, Math.round(depth)) - smallestRest);
  }
  return { crop, position: transformPoint(matrix, { x: crop.left, y: crop.top }) };
}
