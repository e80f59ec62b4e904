/** Arithmetic on pixels: two of them as eight lanes of sixteen bits. */

// @ts-ignore: decorator
@inline
export function low(pixels: v128): v128 {
  return i16x8.extend_low_i8x16_u(pixels);
}

// @ts-ignore: decorator
@inline
export function high(pixels: v128): v128 {
  return i16x8.extend_high_i8x16_u(pixels);
}

// @ts-ignore: decorator
@inline
export function alphas(two: v128): v128 {
  return v128.shuffle<i16>(two, two, 3, 3, 3, 3, 7, 7, 7, 7);
}

/** (a · b + 128) / 256, for products up to 255 · 256. */
// @ts-ignore: decorator
@inline
export function times256(a: v128, b: v128): v128 {
  return i16x8.shr_u(i16x8.add(i16x8.mul(a, b), i16x8.splat(128)), 8);
}

/** a · b / 255, rounded. */
// @ts-ignore: decorator
@inline
export function times255(a: v128, b: v128): v128 {
  const product = i16x8.add(i16x8.mul(a, b), i16x8.splat(128));
  return i16x8.shr_u(i16x8.add(product, i16x8.shr_u(product, 8)), 8);
}

/** From a to b by a share of 0 to 128. */
// @ts-ignore: decorator
@inline
export function mix(a: v128, b: v128, share: v128): v128 {
  const way = i16x8.mul(i16x8.sub(b, a), share);
  return i16x8.add(a, i16x8.shr_s(i16x8.add(way, i16x8.splat(64)), 7));
}

/** How far a position with sixteen bits after the point is on its way to the next pixel. */
// @ts-ignore: decorator
@inline
export function shareOf(position: i32): v128 {
  return i16x8.splat(<i16>((position >> 9) & 127));
}

/** Mixes two pairs of neighbours, each by its position: two finished pixels. */
// @ts-ignore: decorator
@inline
export function mixNeighbours(first: v128, second: v128, u: i32, nextU: i32): v128 {
  return mix(
    v128.shuffle<i16>(first, second, 0, 1, 2, 3, 8, 9, 10, 11),
    v128.shuffle<i16>(first, second, 4, 5, 6, 7, 12, 13, 14, 15),
    v128.shuffle<i16>(shareOf(u), shareOf(nextU), 0, 1, 2, 3, 8, 9, 10, 11));
}
