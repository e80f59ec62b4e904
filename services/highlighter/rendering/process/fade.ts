const everyOtherByte = 0x00ff00ff;
const halves = 0x00800080;

const asWords = (bytes: Uint8Array) =>
  new Uint32Array(bytes.buffer, bytes.byteOffset, bytes.length >> 2);

/** Mixes two frames into a third. Their planes are linear in the colours, so no conversion is needed. */
export function fade(from: Uint8Array, to: Uint8Array, progress: number, mixed: Uint8Array) {
  const share = Math.round(progress * 256);
  const rest = 256 - share;
  const [a, b, result] = [from, to, mixed].map(asWords);
  // Two bytes in one multiplication: each has 16 bits of room.
  const mix = (x: number, y: number) =>
    Math.imul(x & everyOtherByte, rest) + Math.imul(y & everyOtherByte, share) + halves;
  for (let at = 0; at < result.length; at++) {
    const low = (mix(a[at], b[at]) >>> 8) & everyOtherByte;
    result[at] = low | (mix(a[at] >>> 8, b[at] >>> 8) & ~everyOtherByte);
  }
  for (let at = result.length * 4; at < mixed.length; at++) mixed[at] = mix(from[at], to[at]) >> 8;
  return mixed;
}
