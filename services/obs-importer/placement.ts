import type { ItemSettingsPatch, TransformPatch } from 'services/scenes';
import type { Size } from 'util/cover-box';
import type { ItemEntry } from './collection-file';

/** Each in the order of our numbers. */
const blendingModes = ['normal', 'additive', 'subtract', 'screen', 'multiply', 'lighten', 'darken'];
const blendingMethods = ['default', 'srgb_off'];
const scaleFilters = ['disable', 'point', 'bicubic', 'bilinear', 'lanczos', 'area'];

const BoundsType = { stretch: 1, fit: 2 };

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

/** Its size is that of a box, whatever its source's is. */
export const isBounded = ({ bounds, bounds_type: type = 0, bounds_align: align }: ItemEntry) =>
  Boolean(bounds?.x && bounds.y) && !align && Object.values(BoundsType).includes(type);

/** Puts what the crop leaves of the source into the box. Nothing for a source without a size. */
export function fitIntoBounds(entry: ItemEntry, source: Size): TransformPatch | undefined {
  const { bounds, pos = { x: 0, y: 0 }, rot = 0 } = entry;
  const { top, right, bottom, left } = cropOf(entry);
  const size = { x: source.width - left - right, y: source.height - top - bottom };
  if (!bounds || size.x <= 0 || size.y <= 0) return undefined;

  const smaller = Math.min(bounds.x / size.x, bounds.y / size.y);
  const along = (axis: 'x' | 'y') => {
    const factor = entry.bounds_type === BoundsType.fit ? smaller : bounds[axis] / size[axis];
    // A mirrored item begins at the far side of its box.
    const scale = (entry.scale?.[axis] ?? 1) < 0 ? -factor : factor;
    return { scale, offset: (bounds[axis] - size[axis] * scale) / 2 };
  };
  const [x, y] = [along('x'), along('y')];
  const [sine, cosine] = [Math.sin((rot * Math.PI) / 180), Math.cos((rot * Math.PI) / 180)];
  return {
    scale: { x: x.scale, y: y.scale },
    position: {
      x: pos.x + x.offset * cosine - y.offset * sine,
      y: pos.y + x.offset * sine + y.offset * cosine,
    },
  };
}
