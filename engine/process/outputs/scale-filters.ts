interface Size {
  width: number;
  height: number;
}

/** 1366x768 is no exact 16:9, and must not get a line of black. */
const unseenDistortion = 0.01;

const even = (length: number) => Math.max(2, 2 * Math.round(length / 2));

/**
 * Brings a picture to an even size. Where its proportions differ from that, bars fill the rest. Its pixels
 * stay square: scaling would have players stretch the picture back by what nobody sees.
 */
export function scaleFilters(picture: Size, size: Size, options: string): string[] {
  const across = size.width / picture.width;
  const down = size.height / picture.height;
  const scale = ({ width, height }: Size) => `scale=${width}:${height}:${options},setsar=1`;
  if (Math.abs(across / down - 1) < unseenDistortion) return [scale(size)];
  const factor = Math.min(across, down);
  const width = Math.min(size.width, even(picture.width * factor));
  const height = Math.min(size.height, even(picture.height * factor));
  return [scale({ width, height }), `pad=${size.width}:${size.height}:(ow-iw)/2:(oh-ih)/2`];
}
