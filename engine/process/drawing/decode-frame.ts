import { inflateSync } from 'node:zlib';
import { type DecodedPicture, decodePicture, isOpaque } from './decode-picture';
import { sizeOfPng } from './png-size';

const Filter = { none: 0, left: 1, above: 2, average: 3, paeth: 4 } as const;

/**
 * Reads the browser's picture of a page, a PNG in base64. Against the rules of the format its colours
 * are already multiplied by their alpha: a decoder that does it again would darken soft edges. Those
 * that leave them alone are written in JavaScript throughout, and take longer than a frame.
 */
export async function decodeFrame(base64: string): Promise<DecodedPicture> {
  const png = Buffer.from(base64, 'base64');
  const isPlainRgba = png[24] === 8 && png[25] === 6 && png[28] === 0;
  // Without transparency there is nothing to get wrong.
  if (!isPlainRgba) return await decodePicture(png);
  const { width, height } = sizeOfPng(base64);
  const length = width * 4;
  const rows = inflateSync(packedRows(png), { chunkSize: Math.max(64, (length + 1) * height + 1) });
  const pixels = new Uint8Array(length * height);
  let above = new Uint8Array(length);
  for (let y = 0; y < height; y++) {
    const start = y * (length + 1);
    const row = pixels.subarray(y * length, (y + 1) * length);
    row.set(rows.subarray(start + 1, start + 1 + length));
    unfilter(rows[start], row, above);
    above = row;
  }
  return { width, height, pixels, opaque: isOpaque(pixels) };
}

function packedRows(png: Buffer): Buffer {
  const parts: Buffer[] = [];
  for (let at = 8; at < png.length; at += png.readUInt32BE(at) + 12) {
    if (png.toString('latin1', at + 4, at + 8) !== 'IDAT') continue;
    parts.push(png.subarray(at + 8, at + 8 + png.readUInt32BE(at)));
  }
  return Buffer.concat(parts);
}

const wordsOf = (row: Uint8Array) => new Int32Array(row.buffer, row.byteOffset, row.length / 4);

/** Four sums of bytes at once, none of which carries into the next. */
const addBytes = (a: number, b: number) =>
  ((a & 0x7f7f7f7f) + (b & 0x7f7f7f7f)) ^ ((a ^ b) & 0x80808080);

/** A row holds only what differs from a guess, which its filter makes from the neighbours. */
function unfilter(filter: number, row: Uint8Array, above: Uint8Array) {
  if (filter === Filter.left) {
    const words = wordsOf(row);
    for (let x = 1; x < words.length; x++) words[x] = addBytes(words[x], words[x - 1]);
  } else if (filter === Filter.above) {
    const [words, wordsAbove] = [wordsOf(row), wordsOf(above)];
    for (let x = 0; x < words.length; x++) words[x] = addBytes(words[x], wordsAbove[x]);
  } else if (filter === Filter.average) {
    for (let at = 0; at < row.length; at++)
      row[at] += ((at < 4 ? 0 : row[at - 4]) + above[at]) >> 1;
  } else if (filter === Filter.paeth) {
    for (let at = 0; at < row.length; at++) {
      row[at] += at < 4 ? above[at] : nearest(row[at - 4], above[at], above[at - 4]);
    }
  }
}

function nearest(left: number, above: number, corner: number): number {
  const fromLeft = Math.abs(above - corner);
  const fromAbove = Math.abs(left - corner);
  const fromCorner = Math.abs(left + above - 2 * corner);
  if (fromLeft <= fromAbove && fromLeft <= fromCorner) return left;
  return fromAbove <= fromCorner ? above : corner;
}
