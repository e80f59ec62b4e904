import { coverBox, type Size } from 'util/cover-box';
import type { Point } from 'util/item-geometry';
import type { ItemTransform, TransformPatch } from './records';

/** How a picture lies in an area. All but `stretch` keep its shape; only `cut` loses what sticks out. */
export type Filling = 'stretch' | 'fit' | 'cover' | 'width' | 'height' | 'shrink' | 'cut';

/** Where an item lies, told without the size of its source: that of a capture turns out later. */
export interface ItemBox {
  /** On the canvas; its top left corner when it is missing. */
  position?: Point;
  /** What of the area, or of an item without one, lies there: from (0, 0), its own top left corner, to (1, 1). */
  anchor?: Point;
  /** The item's own. A negative factor mirrors it. */
  scale?: Point;
  /** `anchor` says where in it a picture lies that doesn't fill it: in the middle when it is missing. */
  area?: { size: Point; filling: Filling; anchor?: Point };
}

const topLeft = { x: 0, y: 0 };
const middle = { x: 0.5, y: 0.5 };

/** `room` is how often the picture fits into its area. */
function scaleToFill(filling: Filling, room: Point, own: Point): Point {
  const whole = Math.min(room.x, room.y);
  if (filling === 'stretch') return room;
  if (filling === 'shrink' && own.x <= room.x && own.y <= room.y) return own;
  const scales: { [Name in Filling]?: number } = {
    cover: Math.max(room.x, room.y),
    width: room.x,
    height: room.y,
  };
  const scale = scales[filling] ?? whole;
  return { x: scale, y: scale };
}

/** For what the crop leaves of the source. Nothing for a source without a size. */
export function placeInBox(
  { position = topLeft, anchor = topLeft, scale = { x: 1, y: 1 }, area }: ItemBox,
  { width, height }: Size,
  { crop, rotation }: Pick<ItemTransform, 'crop' | 'rotation'>,
): TransformPatch | undefined {
  if (area?.filling === 'cut' && width > 0 && height > 0) {
    const covering = coverBox({ width, height }, { width: area.size.x, height: area.size.y });
    return { position, scale: { x: covering.scale, y: covering.scale }, crop: covering.crop };
  }
  const size = { x: width - crop.left - crop.right, y: height - crop.top - crop.bottom };
  if (size.x <= 0 || size.y <= 0) return undefined;

  const own = { x: Math.abs(scale.x), y: Math.abs(scale.y) };
  const room = area && { x: area.size.x / size.x, y: area.size.y / size.y };
  const factors = area && room ? scaleToFill(area.filling, room, own) : own;
  const along = (axis: 'x' | 'y') => {
    const isMirrored = scale[axis] < 0;
    const factor = isMirrored ? -factors[axis] : factors[axis];
    if (!area) return { factor, offset: -size[axis] * factor * anchor[axis] };
    const length = size[axis] * factors[axis];
    // A mirrored item begins at its far side.
    const { size: sides, anchor: inside = middle } = area;
    const inArea = (sides[axis] - length) * inside[axis] + (isMirrored ? length : 0);
    return { factor, offset: inArea - sides[axis] * anchor[axis] };
  };
  const [x, y] = [along('x'), along('y')];
  const angle = (rotation * Math.PI) / 180;
  const [sine, cosine] = [Math.sin(angle), Math.cos(angle)];
  return {
    scale: { x: x.factor, y: y.factor },
    position: {
      x: position.x + x.offset * cosine - y.offset * sine,
      y: position.y + x.offset * sine + y.offset * cosine,
    },
  };
}
