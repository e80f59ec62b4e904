import type { CursorImage } from 'x11';

/** Lays the cursor over pixels as the X server gives them. Its place counts from their corner. */
export function drawCursor(pixels: Uint8Array, width: number, height: number, cursor: CursorImage) {
  const left = cursor.x - cursor.xhot;
  const top = cursor.y - cursor.yhot;
  const image = cursor.cursorImage;
  for (let y = Math.max(0, top); y < Math.min(height, top + cursor.height); y++) {
    for (let x = Math.max(0, left); x < Math.min(width, left + cursor.width); x++) {
      const from = ((y - top) * cursor.width + x - left) * 4;
      const to = (y * width + x) * 4;
      const through = 1 - image[from + 3] / 255;
      for (let colour = 0; colour < 3; colour++) {
        pixels[to + colour] = Math.min(255, image[from + colour] + pixels[to + colour] * through);
      }
    }
  }
}
