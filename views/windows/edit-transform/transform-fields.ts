import type { Crop } from 'util/scalable-rectangle';

export type Edge = keyof Crop;

interface CroppedSize {
  width: number;
  height: number;
  crop: Crop;
}

const opposites = { left: 'right', right: 'left', top: 'bottom', bottom: 'top' } as const;

/** Cuts down to whole pixels. Scaling to 960 can give 959.9999999, which must not replace what was typed. */
export const toWholePixels = (value: number) => Math.floor(value + 1e-4);

/** The most that leaves a pixel of each item. No limit comes from one that has no picture. */
export function findCropLimit(items: CroppedSize[], edge: Edge): number | undefined {
  const side = edge === 'left' || edge === 'right' ? 'width' : 'height';
  const limits = items
    .filter(item => item[side] > 0)
    .map(item => Math.max(0, item[side] - item.crop[opposites[edge]] - 1));
  return limits.length > 0 ? Math.min(...limits) : undefined;
}
