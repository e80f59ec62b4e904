/** From one picture to another of the same size. */
import { alphas, high, low, mix, times255 } from './arithmetic.as';

@unmanaged
export class RecolourJob {
  source: usize;
  sourceStride: i32;
  width: i32;
  target: usize;
  targetStride: i32;
  /** 32 x 32 x 32 colours, red nearest, then green, then blue. */
  table: usize;
  /** 0 to 256. */
  opacity: i32;
}

/** Looks each colour up in a table, between its eight neighbours. */
export function recolourRows(job: RecolourJob, first: i32, end: i32): void {
  const table = job.table;
  for (let y = first; y < end; y++) {
    let source = job.source + <usize>y * job.sourceStride;
    let target = job.target + <usize>y * job.targetStride;
    for (const last = source + (<usize>job.width << 2); source < last; source += 4, target += 4) {
      const alpha = <i32>load<u8>(source, 3);
      if (alpha == 0) {
        store<u32>(target, 0);
        continue;
      }
      // Seven bits after the point.
      const red = (straight(load<u8>(source), alpha) * 3984) >> 8;
      const green = (straight(load<u8>(source, 1), alpha) * 3984) >> 8;
      const blue = (straight(load<u8>(source, 2), alpha) * 3984) >> 8;
      const at = table + <usize>((((blue >> 7) << 10) + ((green >> 7) << 5) + (red >> 7)) << 2);
      const nextGreen: usize = green < 3968 ? 128 : 0;
      const nextBlue: usize = blue < 3968 ? 4096 : 0;
      const redShare = i16x8.splat(<i16>(red & 127));
      const near = mixAcross(at, at + nextGreen, redShare);
      const far = mixAcross(at + nextBlue, at + nextBlue + nextGreen, redShare);
      const greens = mix(near, far, i16x8.splat(<i16>(blue & 127)));
      const colour = mix(
        greens, v128.shuffle<i64>(greens, greens, 1, 1), i16x8.splat(<i16>(green & 127)));
      const strength = (alpha * job.opacity) >> 8;
      const pixel = times255(i16x8.replace_lane(colour, 3, 255), i16x8.splat(<i16>strength));
      v128.store32_lane(target, i8x16.narrow_i16x8_u(pixel, pixel), 0);
    }
  }
}

// @ts-ignore: decorator
@inline
function straight(value: i32, alpha: i32): i32 {
  return alpha == 255 ? value : min(255, (value * 255 + (alpha >> 1)) / alpha);
}

/** Two colours, each from its neighbours in red. */
// @ts-ignore: decorator
@inline
function mixAcross(one: usize, other: usize, share: v128): v128 {
  const a = low(v128.load64_zero(one));
  const b = low(v128.load64_zero(other));
  return mix(v128.shuffle<i64>(a, b, 0, 2), v128.shuffle<i64>(a, b, 1, 3), share);
}

@unmanaged
export class KeyJob {
  source: usize;
  sourceStride: i32;
  width: i32;
  target: usize;
  targetStride: i32;
  // How a colour is measured, from 0 to 1 each: two values for its tint, or three for itself.
  firstRed: f32;
  firstGreen: f32;
  firstBlue: f32;
  secondRed: f32;
  secondGreen: f32;
  secondBlue: f32;
  thirdRed: f32;
  thirdGreen: f32;
  thirdBlue: f32;
  keyFirst: f32;
  keySecond: f32;
  keyThird: f32;
  /** Colours that are nearer to the key are gone. */
  similarity: f32;
  /** 1 over the distance in which they appear. */
  perSmoothness: f32;
  /** 1 over the distance in which they get their colour back. */
  perSpill: f32;
}

// @ts-ignore: decorator
@inline
function weigh(red: v128, green: v128, blue: v128, r: f32, g: f32, b: f32, key: f32): v128 {
  const sum = f32x4.add(f32x4.add(
    f32x4.mul(red, f32x4.splat(r)), f32x4.mul(green, f32x4.splat(g))), f32x4.mul(blue, f32x4.splat(b)));
  const difference = f32x4.sub(f32x4.mul(sum, f32x4.splat(1.0 / 255)), f32x4.splat(key));
  return f32x4.mul(difference, difference);
}

// @ts-ignore: decorator
@inline
function limited(value: v128): v128 {
  return f32x4.max(f32x4.splat(0), f32x4.min(f32x4.splat(1), value));
}

/** Makes transparent what has nearly the key's colour. */
export function keyOutRows(job: KeyJob, first: i32, end: i32): void {
  const byte = i32x4.splat(255);
  for (let y = first; y < end; y++) {
    const source = job.source + <usize>y * job.sourceStride;
    const target = job.target + <usize>y * job.targetStride;
    for (let x: usize = 0; x < <usize>job.width << 2; x += 16) {
      const pixels = v128.load(source + x);
      const red = f32x4.convert_i32x4_s(v128.and(pixels, byte));
      const green = f32x4.convert_i32x4_s(v128.and(i32x4.shr_u(pixels, 8), byte));
      const blue = f32x4.convert_i32x4_s(v128.and(i32x4.shr_u(pixels, 16), byte));
      const alpha = f32x4.convert_i32x4_s(i32x4.shr_u(pixels, 24));
      const distance = f32x4.sqrt(f32x4.add(f32x4.add(
        weigh(red, green, blue, job.firstRed, job.firstGreen, job.firstBlue, job.keyFirst),
        weigh(red, green, blue, job.secondRed, job.secondGreen, job.secondBlue, job.keySecond)),
        weigh(red, green, blue, job.thirdRed, job.thirdGreen, job.thirdBlue, job.keyThird)));
      const beyond = f32x4.sub(distance, f32x4.splat(job.similarity));
      const kept = limited(f32x4.mul(beyond, f32x4.splat(job.perSmoothness)));
      const coloured = limited(f32x4.mul(beyond, f32x4.splat(job.perSpill)));
      const grey = f32x4.add(f32x4.add(
        f32x4.mul(red, f32x4.splat(0.2126)), f32x4.mul(green, f32x4.splat(0.7152))),
        f32x4.mul(blue, f32x4.splat(0.0722)));
      v128.store(target + x, v128.or(
        v128.or(keyed(red, grey, coloured, kept), i32x4.shl(keyed(green, grey, coloured, kept), 8)),
        v128.or(i32x4.shl(keyed(blue, grey, coloured, kept), 16), i32x4.shl(keyed(alpha, alpha, kept, kept), 24))));
    }
  }
}

// @ts-ignore: decorator
@inline
function keyed(value: v128, grey: v128, coloured: v128, kept: v128): v128 {
  const tinted = f32x4.add(grey, f32x4.mul(f32x4.sub(value, grey), coloured));
  return i32x4.trunc_sat_f32x4_s(f32x4.add(f32x4.mul(tinted, kept), f32x4.splat(0.5)));
}

@unmanaged
export class SharpenJob {
  source: usize;
  sourceStride: i32;
  width: i32;
  height: i32;
  target: usize;
  targetStride: i32;
  /** 0 to 32 for none to all of the difference to the neighbours. */
  amount: i32;
}

export function sharpenRows(job: SharpenJob, first: i32, end: i32): void {
  const amount = i16x8.splat(<i16>job.amount);
  const length = <usize>job.width << 2;
  for (let y = first; y < end; y++) {
    const row = job.source + <usize>y * job.sourceStride;
    const above = y > 0 ? row - job.sourceStride : row;
    const below = y < job.height - 1 ? row + job.sourceStride : row;
    const target = job.target + <usize>y * job.targetStride;
    for (let x: usize = 0; x < length; x += 16) {
      const pixels = v128.load(row + x);
      const a = v128.load(above + x);
      const b = v128.load(below + x);
      const l = v128.load(row + x - 4);
      const r = v128.load(row + x + 4);
      v128.store(target + x, i8x16.narrow_i16x8_u(
        sharpened(low(pixels), low(a), low(b), low(l), low(r), amount),
        sharpened(high(pixels), high(a), high(b), high(l), high(r), amount)));
    }
    // The outermost pixels lack a neighbour.
    store<u32>(target, load<u32>(row));
    store<u32>(target + length - 4, load<u32>(row + length - 4));
  }
}

// @ts-ignore: decorator
@inline
function sharpened(pixels: v128, a: v128, b: v128, l: v128, r: v128, amount: v128): v128 {
  const around = i16x8.add(i16x8.add(a, b), i16x8.add(l, r));
  const difference = i16x8.sub(i16x8.shl(pixels, 2), around);
  const result = i16x8.add(pixels, i16x8.shr_s(i16x8.mul(difference, amount), 5));
  // No colour of a premultiplied pixel is stronger than its alpha, which stays as it was.
  const alpha = v128.and(pixels, i16x8(0, 0, 0, -1, 0, 0, 0, -1));
  return i16x8.max_s(alpha, i16x8.min_s(result, alphas(pixels)));
}
