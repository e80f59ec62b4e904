import type { Crop } from './scalable-rectangle';

export interface Size {
  width: number;
  height: number;
}

/** How a picture fills a box and keeps its shape. What overflows is cut from both sides, in its own pixels. */
export function coverBox(picture: Size, box: Size): { scale: number; crop: Crop } {
  const scale = Math.max(box.width / picture.width, box.height / picture.height);
  // Without the allowance, a division's last digit could cost a whole pixel.
  const halfExcess = (side: keyof Size) =>
    Math.max(0, Math.floor((picture[side] - box[side] / scale) / 2 + 1e-6));
  const [left, top] = [halfExcess('width'), halfExcess('height')];
  return { scale, crop: { top, right: left, bottom: top, left } };
}
