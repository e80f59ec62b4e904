interface Size {
  width: number;
  height: number;
}

/**
 * A picture that says what becomes of each colour is made of square tiles, one for each blue, with red
 * to the right and green down. Gives their side, which is also their number: 32 for 1024x32 pixels, 64
 * for 512x512. Null for any other picture.
 */
export function tileSideOf({ width, height }: Size): number | null {
  const side = Math.round(Math.cbrt(width * height));
  const isWhole = side > 1 && side ** 3 === width * height;
  return isWhole && width % side === 0 && height % side === 0 ? side : null;
}
