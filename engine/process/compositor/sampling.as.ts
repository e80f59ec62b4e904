import { high, low, mix, mixNeighbours, shareOf, times256 } from './arithmetic.as';

/** Scratch memory of a thread: two lines, the second with some room around it. */
const lineBytes: usize = 65536 + 64;

@unmanaged
export class Layer {
  pixels: usize;
  stride: i32;
  // From the target to the picture: u = ux · x + uy · y + u0, v = vx · x + vy · y + v0.
  ux: f32;
  uy: f32;
  u0: f32;
  vx: f32;
  vy: f32;
  v0: f32;
  // The part of the picture that is drawn.
  left: f32;
  top: f32;
  right: f32;
  bottom: f32;
  // No sample is taken from outside these.
  firstColumn: i32;
  firstRow: i32;
  lastColumn: i32;
  lastRow: i32;
  /** 0 to 256. */
  opacity: i32;
  blending: i32;
  opaque: i32;
  nearest: i32;
  // No other rows of the target are touched.
  startRow: i32;
  endRow: i32;
}

// @ts-ignore: decorator
@inline
function fixed(value: f32): i32 {
  return <i32>(value * 65536);
}

// @ts-ignore: decorator
@inline
function within(value: i32, least: i32, most: i32): i32 {
  return min(max(value, least), most);
}

export function sampleNearest(layer: Layer, firstU: f32, firstV: f32, count: i32, line: usize): void {
  let u = fixed(firstU);
  let v = fixed(firstV);
  const ux = fixed(layer.ux);
  const vx = fixed(layer.vx);
  for (const end = line + (<usize>count << 2); line < end; line += 4, u += ux, v += vx) {
    const column = within(u >> 16, layer.firstColumn, layer.lastColumn);
    const row = within(v >> 16, layer.firstRow, layer.lastRow);
    store<u32>(line, load<u32>(layer.pixels + <usize>row * layer.stride + (<usize>column << 2)));
  }
}

/** Without a turn the two source rows are the same for the whole line: mix them once. */
export function sampleUpright(layer: Layer, firstU: f32, firstV: f32, count: i32, line: usize): void {
  let v = fixed(firstV - 0.5);
  v = within(v, layer.firstRow << 16, layer.lastRow << 16);
  const ux = fixed(layer.ux);
  let u = fixed(firstU - 0.5);
  const lastU = u + ux * (count - 1);
  const leftmost = within(min(u, lastU) >> 16, layer.firstColumn, layer.lastColumn);
  const rightmost = within((max(u, lastU) >> 16) + 1, layer.firstColumn, layer.lastColumn);

  // The mixed row has two more pixels on each side, so that no sample needs a look at the edge.
  const mixed = line + lineBytes + 16;
  const length = <usize>(rightmost - leftmost + 1) << 2;
  const upper = layer.pixels + <usize>(v >> 16) * layer.stride + (<usize>leftmost << 2);
  if ((v & 0xfe00) == 0) {
    memory.copy(mixed, upper, length);
  } else {
    const lower = upper + layer.stride;
    const share = shareOf(v);
    for (let at: usize = 0; at < length; at += 16) {
      const a = v128.load(upper + at);
      const b = v128.load(lower + at);
      v128.store(mixed + at, i8x16.narrow_i16x8_u(
        mix(low(a), low(b), share), mix(high(a), high(b), share)));
    }
  }
  const before = load<u32>(mixed);
  store<u32>(mixed - 4, before);
  store<u32>(mixed - 8, before);
  const after = load<u32>(mixed + length - 4);
  store<u32>(mixed + length, after);
  store<u32>(mixed + length + 4, after);

  u -= leftmost << 16;
  for (const end = line + (<usize>count << 2); line < end; line += 8) {
    // Past the line's end the second may lie a step outside: read something harmless.
    const nextU = line + 4 < end ? u + ux : 0;
    const two = mixNeighbours(
      low(v128.load64_zero(mixed + ((u >> 16) << 2))),
      low(v128.load64_zero(mixed + ((nextU >> 16) << 2))), u, nextU);
    v128.store64_lane(line, i8x16.narrow_i16x8_u(two, two), 0);
    u = nextU + ux;
  }
}

export function sampleTurned(layer: Layer, firstU: f32, firstV: f32, count: i32, line: usize): void {
  const pixels = layer.pixels;
  const stride = layer.stride;
  const left = layer.firstColumn << 16;
  const right = layer.lastColumn << 16;
  const top = layer.firstRow << 16;
  const bottom = layer.lastRow << 16;
  const ux = fixed(layer.ux);
  const vx = fixed(layer.vx);
  let u = fixed(firstU - 0.5);
  let v = fixed(firstV - 0.5);
  for (const end = line + (<usize>count << 2); line < end; line += 8) {
    const column = within(u, left, right);
    const first = mixRows(pixels, stride, column, within(v, top, bottom));
    u += ux;
    v += vx;
    const nextColumn = within(u, left, right);
    const second = mixRows(pixels, stride, nextColumn, within(v, top, bottom));
    u += ux;
    v += vx;
    const two = mixNeighbours(first, second, column, nextColumn);
    v128.store64_lane(line, i8x16.narrow_i16x8_u(two, two), 0);
  }
}

/** Two neighbours, each mixed with the pixel below it. */
// @ts-ignore: decorator
@inline
function mixRows(pixels: usize, stride: i32, column: i32, row: i32): v128 {
  const upper = pixels + <usize>(row >> 16) * stride + (<usize>(column >> 16) << 2);
  // The last row has none below it; its share is 0.
  const lower = row & 0xfe00 ? upper + stride : upper;
  return mix(low(v128.load64_zero(upper)), low(v128.load64_zero(lower)), shareOf(row));
}

/** Fades the pixels that the picture's edge runs through. They lie at both ends of a row. */
export function softenEnds(
  layer: Layer, firstU: f32, firstV: f32, perU: f32, perV: f32, count: i32, line: usize,
): void {
  let start = 0;
  for (; start < count; start++) {
    if (!fadeAtEdge(layer, firstU, firstV, perU, perV, start, line)) break;
  }
  for (let index = count - 1; index > start; index--) {
    if (!fadeAtEdge(layer, firstU, firstV, perU, perV, index, line)) break;
  }
}

// @ts-ignore: decorator
@inline
function fadeAtEdge(
  layer: Layer, firstU: f32, firstV: f32, perU: f32, perV: f32, index: i32, line: usize,
): bool {
  const u = firstU + layer.ux * <f32>index;
  const v = firstV + layer.vx * <f32>index;
  const across = min(u - layer.left, layer.right - u) * perU + 0.5;
  const along = min(v - layer.top, layer.bottom - v) * perV + 0.5;
  if (across >= 0.998 && along >= 0.998) return false;
  const share = <i32>(max(min(across, 1), 0) * max(min(along, 1), 0) * 256);
  const at = line + (<usize>index << 2);
  const faded = times256(low(v128.load32_zero(at)), i16x8.splat(<i16>share));
  v128.store32_lane(at, i8x16.narrow_i16x8_u(faded, faded), 0);
  return true;
}
