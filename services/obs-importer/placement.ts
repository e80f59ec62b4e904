import type { ItemSettingsPatch } from 'services/scenes';
import type { Filling, ItemBox } from 'services/scenes/item-box';
import type { ItemEntry } from './collection-file';

/** Each in the order of our numbers. */
const blendingModes = ['normal', 'additive', 'subtract', 'screen', 'multiply', 'lighten', 'darken'];
const blendingMethods = ['default', 'srgb_off'];
const scaleFilters = ['disable', 'point', 'bicubic', 'bilinear', 'lanczos', 'area'];

/** By the number of the type of bounds. */
const fillings: (Filling | undefined)[] = [
  undefined,
  'stretch',
  'fit',
  'cover',
  'width',
  'height',
  'shrink',
];

/** The bits of an alignment. The middle has none. */
const Side = { x: { start: 1, end: 2 }, y: { start: 4, end: 8 } };
const topLeft = Side.x.start + Side.y.start;

const toNumber = (names: string[], name = '') => Math.max(0, names.indexOf(name));

export const toItemSettings = (entry: ItemEntry): ItemSettingsPatch => ({
  visible: entry.visible,
  locked: entry.locked,
  blendingMode: toNumber(blendingModes, entry.blend_type),
  blendingMethod: toNumber(blendingMethods, entry.blend_method),
  scaleFilter: toNumber(scaleFilters, entry.scale_filter),
  transform: {
    crop: {
      top: entry.crop_top ?? 0,
      right: entry.crop_right ?? 0,
      bottom: entry.crop_bottom ?? 0,
      left: entry.crop_left ?? 0,
    },
    scale: entry.scale,
    position: entry.pos,
    rotation: entry.rot,
  },
});

/** From 0 for the left or the top to 1. */
function fractionOf(alignment: number, axis: 'x' | 'y') {
  if (alignment & Side[axis].start) return 0;
  return alignment & Side[axis].end ? 1 : 0.5;
}

const anchorOf = (alignment: number) => ({
  x: fractionOf(alignment, 'x'),
  y: fractionOf(alignment, 'y'),
});

/** Nothing where the entry itself says where the top left corner lies, and how large the item is. */
export function readBox(entry: ItemEntry): ItemBox | undefined {
  const { align = topLeft, bounds, bounds_align: boundsAlign = 0 } = entry;
  const filling = fillings[entry.bounds_type ?? 0];
  const isBounded = bounds?.x && bounds.y && filling;
  if (!isBounded && align === topLeft) return undefined;
  return {
    position: entry.pos,
    anchor: anchorOf(align),
    scale: entry.scale,
    ...(isBounded && { area: { size: bounds, filling, anchor: anchorOf(boundsAlign) } }),
  };
}
