import type { ItemSettingsPatch, TransformPatch } from 'services/scenes';
import type { Size } from 'util/cover-box';
import type { Point } from 'util/item-geometry';
import type { ItemEntry } from './collection-file';

/** Each in the order of our numbers. */
const blendingModes = ['normal', 'additive', 'subtract', 'screen', 'multiply', 'lighten', 'darken'];
const blendingMethods = ['default', 'srgb_off'];
const scaleFilters = ['disable', 'point', 'bicubic', 'bilinear', 'lanczos', 'area'];

const BoundsType = { stretch: 1, fit: 2, cover: 3, width: 4, height: 5, shrink: 6 };

/** The bits of an alignment. The middle has none. */
const Side = { x: { start: 1, end: 2 }, y: { start: 4, end: 8 } };
const topLeft = Side.x.start + Side.y.start;

const toNumber = (names: string[], name = '') => Math.max(0, names.indexOf(name));

const cropOf = (entry: ItemEntry) => ({
  top: entry.crop_top ?? 0,
  right: entry.crop_right ?? 0,
  bottom: entry.crop_bottom ?? 0,
  left: entry.crop_left ?? 0,
});

export const toItemSettings = (entry: ItemEntry): ItemSettingsPatch => ({
  visible: entry.visible,
  locked: entry.locked,
  blendingMode: toNumber(blendingModes, entry.blend_type),
  blendingMethod: toNumber(blendingMethods, entry.blend_method),
  scaleFilter: toNumber(scaleFilters, entry.scale_filter),
  transform: { crop: cropOf(entry), scale: entry.scale, position: entry.pos, rotation: entry.rot },
});

const isBounded = ({ bounds, bounds_type: type = 0 }: ItemEntry) =>
  Boolean(bounds?.x && bounds.y) && Object.values(BoundsType).includes(type);

/** Its entry says where a box or another corner lies, so the top left one depends on the size of its source. */
export const isPlacedBySize = (entry: ItemEntry) =>
  isBounded(entry) || (entry.align ?? topLeft) !== topLeft;

/** From 0 for the left or the top to 1. */
function fractionOf(alignment: number, axis: 'x' | 'y') {
  if (alignment & Side[axis].start) return 0;
  return alignment & Side[axis].end ? 1 : 0.5;
}

/** `room` is how often the picture fits into its box. */
function scaleToBounds(type: number | undefined, room: Point, own: Point): Point {
  const whole = Math.min(room.x, room.y);
  if (type === BoundsType.stretch) return room;
  if (type === BoundsType.shrink && own.x <= room.x && own.y <= room.y) return own;
  const scales: Record<number, number> = {
    [BoundsType.cover]: Math.max(room.x, room.y),
    [BoundsType.width]: room.x,
    [BoundsType.height]: room.y,
  };
  const scale = scales[type ?? 0] ?? whole;
  return { x: scale, y: scale };
}

/** For what the crop leaves of the source. Nothing for a source without a size. */
export function placeBySize(entry: ItemEntry, source: Size): TransformPatch | undefined {
  const { align = topLeft, bounds_align: boundsAlign = 0, pos = { x: 0, y: 0 }, rot = 0 } = entry;
  const { top, right, bottom, left } = cropOf(entry);
  const size = { x: source.width - left - right, y: source.height - top - bottom };
  if (size.x <= 0 || size.y <= 0) return undefined;

  const { x = 1, y = 1 } = entry.scale ?? {};
  const own = { x: Math.abs(x), y: Math.abs(y) };
  const box = isBounded(entry) ? entry.bounds : undefined;
  const factors = box
    ? scaleToBounds(entry.bounds_type, { x: box.x / size.x, y: box.y / size.y }, own)
    : own;
  const along = (axis: 'x' | 'y') => {
    const isMirrored = (entry.scale?.[axis] ?? 1) < 0;
    const scale = isMirrored ? -factors[axis] : factors[axis];
    const length = size[axis] * factors[axis];
    if (!box) return { scale, offset: -size[axis] * scale * fractionOf(align, axis) };
    // A mirrored item begins at its far side.
    const inBox = (box[axis] - length) * fractionOf(boundsAlign, axis) + (isMirrored ? length : 0);
    return { scale, offset: inBox - box[axis] * fractionOf(align, axis) };
  };
  const [alongX, alongY] = [along('x'), along('y')];
  const [sine, cosine] = [Math.sin((rot * Math.PI) / 180), Math.cos((rot * Math.PI) / 180)];
  return {
    scale: { x: alongX.scale, y: alongY.scale },
    position: {
      x: pos.x + alongX.offset * cosine - alongY.offset * sine,
      y: pos.y + alongX.offset * sine + alongY.offset * cosine,
    },
  };
}
