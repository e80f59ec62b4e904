interface Size {
  width: number;
  height: number;
}

/** The transfer is named as the screen's, so that the browser applies the matrix and nothing else. */
const colorSpace: VideoColorSpaceInit = {
  matrix: 'bt709',
  primaries: 'bt709',
  transfer: 'iec61966-2-1',
  fullRange: false,
};

export async function toRgba(planar: Uint8Array, { width, height }: Size, rgba: Uint8Array) {
  const size = { codedWidth: width, codedHeight: height };
  const frame = new VideoFrame(planar, { ...size, format: 'I420', timestamp: 0, colorSpace });
  await frame.copyTo(rgba, { format: 'RGBA' }).finally(() => frame.close());
}

/** BT.709: what red, green and blue add to the brightness. */
const [red, green, blue] = [0.2126, 0.7152, 0.0722];

/** Fixed point with 16 bits, from 255 steps to those of the limited range. */
const weights = (steps: number, ...shares: number[]) =>
  shares.map(share => Math.round((share * steps * 65_536) / 255));

const luma = weights(219, red, green, blue);
const blueness = weights(112 / (1 - blue), -red, -green, 1 - blue);
const redness = weights(112 / (1 - red), 1 - red, -green, -blue);

export function toPlanar(rgba: Uint8Array, { width, height }: Size, planar: Uint8Array) {
  const pixels = new Uint32Array(rgba.buffer);
  const [yr, yg, yb] = luma;
  for (let at = 0; at < pixels.length; at++) {
    const pixel = pixels[at];
    const sum = yr * (pixel & 255) + yg * ((pixel >> 8) & 255) + yb * ((pixel >> 16) & 255);
    planar[at] = 16 + ((sum + 0x8000) >> 16);
  }

  const [ur, ug, ub] = blueness;
  const [vr, vg, vb] = redness;
  const row = width * 4;
  const square = (at: number) => rgba[at] + rgba[at + 4] + rgba[at + row] + rgba[at + row + 4];
  let u = pixels.length;
  let v = u + pixels.length / 4;
  for (let y = 0; y < height; y += 2) {
    for (let at = y * row; at < (y + 1) * row; at += 8) {
      const r = square(at);
      const g = square(at + 1);
      const b = square(at + 2);
      planar[u++] = 128 + ((ur * r + ug * g + ub * b + 0x20000) >> 18);
      planar[v++] = 128 + ((vr * r + vg * g + vb * b + 0x20000) >> 18);
    }
  }
}
