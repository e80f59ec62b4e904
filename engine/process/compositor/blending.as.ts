import { alphas, high, low, times255, times256 } from './arithmetic.as';

/** Puts the rest of a line, fewer than four pixels, where four can be read: the others are empty. */
function fillUp(line: usize, count: i32): v128 {
  let pixels = i32x4.splat(0);
  pixels = i32x4.replace_lane(pixels, 0, load<i32>(line));
  if (count > 1) pixels = i32x4.replace_lane(pixels, 1, load<i32>(line, 4));
  if (count > 2) pixels = i32x4.replace_lane(pixels, 2, load<i32>(line, 8));
  return pixels;
}

// An empty pixel leaves what is below it exactly as it is, with every way of blending. So the last
// four pixels of a line may reach past its end.

export function layOver(target: usize, line: usize, count: i32, opacity: i32): void {
  const alphaMask = i32x4.splat(0xff000000);
  const strength = i16x8.splat(<i16>opacity);
  for (; count > 0; count -= 4, target += 16, line += 16) {
    const source = count >= 4 ? v128.load(line) : fillUp(line, count);
    if (!v128.any_true(source)) continue;
    if (opacity == 256 && i32x4.all_true(i32x4.eq(v128.and(source, alphaMask), alphaMask))) {
      v128.store(target, source);
      continue;
    }
    const below = v128.load(target);
    v128.store(target, i8x16.narrow_i16x8_u(
      twoOver(low(source), low(below), strength, opacity),
      twoOver(high(source), high(below), strength, opacity)));
  }
}

// @ts-ignore: decorator
@inline
function twoOver(source: v128, below: v128, strength: v128, opacity: i32): v128 {
  if (opacity != 256) source = times256(source, strength);
  const alpha = alphas(source);
  const rest = i16x8.sub(i16x8.splat(256), i16x8.add(alpha, i16x8.shr_u(alpha, 7)));
  return i16x8.add(source, times256(below, rest));
}

export function blend(target: usize, line: usize, count: i32, opacity: i32, mode: i32): void {
  const strength = i16x8.splat(<i16>opacity);
  for (; count > 0; count -= 4, target += 16, line += 16) {
    const source = count >= 4 ? v128.load(line) : fillUp(line, count);
    const below = v128.load(target);
    v128.store(target, i8x16.narrow_i16x8_u(
      twoBlended(times256(low(source), strength), low(below), mode),
      twoBlended(times256(high(source), strength), high(below), mode)));
  }
}

/** Where only one of the two pictures is, it stays as it is; where both are, they are mixed. */
function twoBlended(source: v128, below: v128, mode: i32): v128 {
  // Light adds up wherever it falls.
  if (mode == 1) return i16x8.add(source, below);
  // A mask: the source only says how much of what is below stays.
  if (mode == 7) return times255(below, alphas(source));
  const full = i16x8.splat(255);
  const sourceAlpha = alphas(source);
  const belowAlpha = alphas(below);
  const sourceShare = times255(source, belowAlpha);
  const belowShare = times255(below, sourceAlpha);
  let both: v128;
  if (mode == 2) {
    const colours = i16x8(-1, -1, -1, 0, -1, -1, -1, 0);
    both = v128.bitselect(i16x8.sub_sat_u(belowShare, sourceShare), sourceShare, colours);
  } else if (mode == 3) both = i16x8.sub(i16x8.add(sourceShare, belowShare), times255(source, below));
  else if (mode == 4) both = times255(source, below);
  else if (mode == 5) both = i16x8.max_u(sourceShare, belowShare);
  else both = i16x8.min_u(sourceShare, belowShare);
  return i16x8.add(both, i16x8.add(
    times255(source, i16x8.sub(full, belowAlpha)), times255(below, i16x8.sub(full, sourceAlpha))));
}
