/** Planar 4:2:0 in the limited range: BT.709, or BT.601 where that is asked for. */
import { high, low } from './arithmetic.as';

/** Four pixels (16-bit lanes in `first` and `second`) times one weight a colour, summed. */
// @ts-ignore: decorator
@inline
function weighColours(first: v128, second: v128, colours: v128): v128 {
  const a = i32x4.dot_i16x8_s(first, colours);
  const b = i32x4.dot_i16x8_s(second, colours);
  return i32x4.add(v128.shuffle<i32>(a, b, 0, 2, 4, 6), v128.shuffle<i32>(a, b, 1, 3, 5, 7));
}

// @ts-ignore: decorator
@inline
function lumaOfEight(at: usize, colours: v128): v128 {
  const offset = i32x4.splat(16 * 256 + 128);
  const a = v128.load(at);
  const b = v128.load(at, 16);
  const words = i16x8.narrow_i32x4_u(
    i32x4.shr_u(i32x4.add(weighColours(low(a), high(a), colours), offset), 8),
    i32x4.shr_u(i32x4.add(weighColours(low(b), high(b), colours), offset), 8));
  return i8x16.narrow_i16x8_u(words, words);
}

export function storeLuma(row: usize, target: usize, width: i32, scratch: usize, isBt601: i32): void {
  const colours = isBt601 ? i16x8(66, 129, 25, 0, 66, 129, 25, 0) : i16x8(47, 157, 16, 0, 47, 157, 16, 0);
  let column = 0;
  for (; column + 8 <= width; column += 8, row += 32) {
    v128.store64_lane(target + column, lumaOfEight(row, colours), 0);
  }
  // The next row of the plane begins right after this one, and another thread may have written it.
  if (column < width) {
    v128.store64_lane(scratch, lumaOfEight(row, colours), 0);
    memory.copy(target + column, scratch, width - column);
  }
}

/** Sums of two blocks of 2 x 2 pixels. */
// @ts-ignore: decorator
@inline
export function twoBlocks(upper: usize, lower: usize): v128 {
  const a = v128.load(upper);
  const b = v128.load(lower);
  const left = i16x8.add(low(a), low(b));
  const right = i16x8.add(high(a), high(b));
  return i16x8.add(
    v128.shuffle<i16>(left, right, 0, 1, 2, 3, 8, 9, 10, 11),
    v128.shuffle<i16>(left, right, 4, 5, 6, 7, 12, 13, 14, 15));
}

/** Four blue differences, then four red ones. */
// @ts-ignore: decorator
@inline
function chromaOfFour(upper: usize, lower: usize, blue: v128, red: v128): v128 {
  const offset = i32x4.splat(128 * 1024 + 512);
  const a = twoBlocks(upper, lower);
  const b = twoBlocks(upper + 16, lower + 16);
  const words = i16x8.narrow_i32x4_s(
    i32x4.shr_s(i32x4.add(weighColours(a, b, blue), offset), 10),
    i32x4.shr_s(i32x4.add(weighColours(a, b, red), offset), 10));
  return i8x16.narrow_i16x8_u(words, words);
}

export function storeChroma(
  upper: usize, lower: usize, blue: usize, red: usize, columns: i32, scratch: usize, isBt601: i32,
): void {
  const toBlue = isBt601 ? i16x8(-38, -74, 112, 0, -38, -74, 112, 0) : i16x8(-26, -86, 112, 0, -26, -86, 112, 0);
  const toRed = isBt601 ? i16x8(112, -94, -18, 0, 112, -94, -18, 0) : i16x8(112, -102, -10, 0, 112, -102, -10, 0);
  let column = 0;
  for (; column + 4 <= columns; column += 4, upper += 32, lower += 32) {
    const values = chromaOfFour(upper, lower, toBlue, toRed);
    v128.store32_lane(blue + column, values, 0);
    v128.store32_lane(red + column, values, 1);
  }
  if (column < columns) {
    v128.store64_lane(scratch, chromaOfFour(upper, lower, toBlue, toRed), 0);
    memory.copy(blue + column, scratch, columns - column);
    memory.copy(red + column, scratch + 4, columns - column);
  }
}

@unmanaged
export class UnfoldJob {
  /** Without padding. */
  planar: usize;
  width: i32;
  height: i32;
  target: usize;
  stride: i32;
  isBt601: i32;
}

/** From planar 4:2:0 to RGBA, eight pixels at a time. */
export function unfoldRows(job: UnfoldJob, first: i32, end: i32): void {
  const width = job.width;
  const columns = (width + 1) >> 1;
  const rows = (job.height + 1) >> 1;
  const opaque = i8x16.splat(-1);
  const redOfRed = i16x8.splat(job.isBt601 ? 26149 : 29372);
  const greenOfRed = i16x8.splat(job.isBt601 ? 13320 : 8731);
  const greenOfBlue = i16x8.splat(job.isBt601 ? 6419 : 3494);
  const blueOfBlue = i16x8.splat(job.isBt601 ? 16666 : 18225);
  for (let y = first; y < end; y++) {
    const luma = job.planar + <usize>y * width;
    const blues = job.planar + <usize>width * job.height + <usize>(y >> 1) * columns;
    const reds = blues + <usize>columns * rows;
    const target = job.target + <usize>y * job.stride;
    for (let x = 0; x < width; x += 8) {
      // Five bits after the point: 64 · value · (factor / 2) in sixteen bits.
      const light = i16x8.q15mulr_sat_s(
        i16x8.shl(i16x8.sub(low(v128.load64_zero(luma + x)), i16x8.splat(16)), 6), i16x8.splat(19077));
      const blueBytes = v128.load32_zero(blues + (x >> 1));
      const redBytes = v128.load32_zero(reds + (x >> 1));
      const blue = i16x8.shl(i16x8.sub(
        low(v128.shuffle<i8>(blueBytes, blueBytes, 0, 0, 1, 1, 2, 2, 3, 3, 0, 0, 0, 0, 0, 0, 0, 0)),
        i16x8.splat(128)), 6);
      const red = i16x8.shl(i16x8.sub(
        low(v128.shuffle<i8>(redBytes, redBytes, 0, 0, 1, 1, 2, 2, 3, 3, 0, 0, 0, 0, 0, 0, 0, 0)),
        i16x8.splat(128)), 6);
      const half = i16x8.splat(16);
      const r = i16x8.shr_s(i16x8.add_sat_s(i16x8.add(light, half),
        i16x8.q15mulr_sat_s(red, redOfRed)), 5);
      const g = i16x8.shr_s(i16x8.sub_sat_s(i16x8.sub_sat_s(i16x8.add(light, half),
        i16x8.q15mulr_sat_s(red, greenOfRed)),
        i16x8.q15mulr_sat_s(blue, greenOfBlue)), 5);
      // Blue's factor is above 2, more than a sixteen-bit fraction can double: add the whole part apart.
      const b = i16x8.shr_s(i16x8.add_sat_s(i16x8.add_sat_s(i16x8.add(light, half), i16x8.shr_s(blue, 1)),
        i16x8.q15mulr_sat_s(blue, blueOfBlue)), 5);
      const redGreen = interleave(i8x16.narrow_i16x8_u(r, r), i8x16.narrow_i16x8_u(g, g));
      const blueAlpha = interleave(i8x16.narrow_i16x8_u(b, b), opaque);
      const at = target + (<usize>x << 2);
      v128.store(at, v128.shuffle<i16>(redGreen, blueAlpha, 0, 8, 1, 9, 2, 10, 3, 11));
      v128.store(at, v128.shuffle<i16>(redGreen, blueAlpha, 4, 12, 5, 13, 6, 14, 7, 15), 16);
    }
  }
}

// @ts-ignore: decorator
@inline
function interleave(a: v128, b: v128): v128 {
  return v128.shuffle<i8>(a, b, 0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23);
}
