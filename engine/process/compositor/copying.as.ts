import { alphas, high, low, times255 } from './arithmetic.as';
import { twoBlocks } from './planar.as';

@unmanaged
export class HalveJob {
  source: usize;
  sourceStride: i32;
  sourceWidth: i32;
  sourceHeight: i32;
  target: usize;
  targetStride: i32;
  targetWidth: i32;
  across: i32;
  down: i32;
}

/** Half as wide, half as high, or both. A last column or row without a partner is its own. */
export function halveRows(job: HalveJob, first: i32, end: i32): void {
  const down = job.down;
  const lastRow = job.sourceHeight - 1;
  for (let y = first; y < end; y++) {
    const upper = job.source + <usize>(down ? y * 2 : y) * job.sourceStride;
    const lower = down ? job.source + <usize>min(y * 2 + 1, lastRow) * job.sourceStride : upper;
    const target = job.target + <usize>y * job.targetStride;
    if (job.across) {
      const pairs = job.sourceWidth >> 1;
      let x = 0;
      for (; x + 2 <= pairs; x += 2) {
        const sum = twoBlocks(upper + (<usize>x << 3), lower + (<usize>x << 3));
        const two = i16x8.shr_u(i16x8.add(sum, i16x8.splat(2)), 2);
        v128.store64_lane(target + (<usize>x << 2), i8x16.narrow_i16x8_u(two, two), 0);
      }
      for (; x < job.targetWidth; x++) {
        const left = <usize>x << 3;
        const right = x < pairs ? left + 4 : left;
        const sum = i16x8.add(
          i16x8.add(low(v128.load32_zero(upper + left)), low(v128.load32_zero(upper + right))),
          i16x8.add(low(v128.load32_zero(lower + left)), low(v128.load32_zero(lower + right))));
        const one = i16x8.shr_u(i16x8.add(sum, i16x8.splat(2)), 2);
        v128.store32_lane(target + (<usize>x << 2), i8x16.narrow_i16x8_u(one, one), 0);
      }
    } else {
      for (let x: usize = 0; x < <usize>job.targetWidth << 2; x += 16) {
        v128.store(target + x, i8x16.avgr_u(v128.load(upper + x), v128.load(lower + x)));
      }
    }
  }
}

@unmanaged
export class CopyJob {
  /** Four bytes a pixel, without padding. */
  source: usize;
  width: i32;
  target: usize;
  stride: i32;
}

/** From straight RGBA. */
export function premultiplyRows(job: CopyJob, first: i32, end: i32): void {
  const colours = i32x4.splat(0x00ffffff);
  const length = <usize>job.width << 2;
  for (let y = first; y < end; y++) {
    const source = job.source + <usize>y * length;
    const target = job.target + <usize>y * job.stride;
    for (let x: usize = 0; x < length; x += 16) {
      const pixels = v128.load(source + x);
      const product = i8x16.narrow_i16x8_u(
        times255(low(pixels), alphas(low(pixels))), times255(high(pixels), alphas(high(pixels))));
      v128.store(target + x, v128.bitselect(product, pixels, colours));
    }
  }
}

/** From blue, green, red and a filler. Source and target may be the same. */
export function reorderRows(job: CopyJob, first: i32, end: i32): void {
  const opaque = i32x4.splat(0xff000000);
  const length = <usize>job.width << 2;
  for (let y = first; y < end; y++) {
    const source = job.source + <usize>y * length;
    const target = job.target + <usize>y * job.stride;
    for (let x: usize = 0; x < length; x += 16) {
      const pixels = v128.load(source + x);
      v128.store(target + x, v128.or(opaque,
        v128.shuffle<i8>(pixels, pixels, 2, 1, 0, 3, 6, 5, 4, 7, 10, 9, 8, 11, 14, 13, 12, 15)));
    }
  }
}
