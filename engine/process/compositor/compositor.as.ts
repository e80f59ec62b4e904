/**
 * The loops over pixels, in AssemblyScript with SIMD; compiled by scripts/build-compositor.mjs.
 *
 * Pictures are premultiplied RGBA. A row begins `stride` bytes after the one before, and a stride
 * is a multiple of 32 bytes, so that whole vectors can be read and written up to a row's end.
 *
 * Every job is cut into bands of rows, which the threads take from one shared counter. The records
 * below are written by pixel-jobs.ts: the order of their members is the order of the words there.
 */

@unmanaged
class Control {
  /** Grows with each job: what sleeping threads wait on. */
  generation: i32;
  /** 1 while bands of the current job may be taken. */
  open: i32;
  /** Threads that look at the current job. */
  active: i32;
  nextRow: i32;
  rows: i32;
  rowsInBand: i32;
  kind: i32;
}

const CONTROL: usize = 4096;
const JOB: usize = 4160;

/** Runs in every helping thread, for ever. `scratch` is memory of its own. */
export function help(scratch: usize): void {
  const control = changetype<Control>(CONTROL);
  let seen = 0;
  while (true) {
    atomic.wait<i32>(CONTROL, seen, -1);
    seen = atomic.load<i32>(CONTROL);
    atomic.add<i32>(CONTROL + offsetof<Control>('active'), 1);
    if (atomic.load<i32>(CONTROL + offsetof<Control>('open'))) takeBands(control, scratch);
    atomic.sub<i32>(CONTROL + offsetof<Control>('active'), 1);
    atomic.notify(CONTROL + offsetof<Control>('active'), 1);
  }
}

/** Carries out the job that lies in memory, with the help of the threads that wake in time. */
export function run(scratch: usize): void {
  const control = changetype<Control>(CONTROL);
  const open = CONTROL + offsetof<Control>('open');
  const active = CONTROL + offsetof<Control>('active');
  atomic.store<i32>(CONTROL + offsetof<Control>('nextRow'), 0);
  atomic.store<i32>(open, 1);
  atomic.add<i32>(CONTROL, 1);
  atomic.notify(CONTROL, -1);
  takeBands(control, scratch);
  atomic.store<i32>(open, 0);
  for (let count = atomic.load<i32>(active); count > 0; count = atomic.load<i32>(active)) {
    atomic.wait<i32>(active, count, 1000000);
  }
}

/** The same for a job that is too small to wake anyone. */
export function runAlone(scratch: usize): void {
  const control = changetype<Control>(CONTROL);
  doRows(control.kind, 0, control.rows, scratch);
}

function takeBands(control: Control, scratch: usize): void {
  const rows = control.rows;
  const step = control.rowsInBand;
  while (true) {
    const first = atomic.add<i32>(CONTROL + offsetof<Control>('nextRow'), step);
    if (first >= rows) return;
    doRows(control.kind, first, min(first + step, rows), scratch);
  }
}

function doRows(kind: i32, first: i32, end: i32, scratch: usize): void {
  if (kind == 0) composeRows(changetype<ComposeJob>(JOB), first, end, scratch);
  else if (kind == 1) halveRows(changetype<HalveJob>(JOB), first, end);
  else if (kind == 2) unfoldRows(changetype<UnfoldJob>(JOB), first, end);
  else if (kind == 3) premultiplyRows(changetype<PremultiplyJob>(JOB), first, end);
  else if (kind == 4) recolourRows(changetype<RecolourJob>(JOB), first, end);
  else if (kind == 5) keyOutRows(changetype<KeyJob>(JOB), first, end);
  else if (kind == 6) sharpenRows(changetype<SharpenJob>(JOB), first, end);
}

// ---------------------------------------------------------------------------------------------
// Arithmetic on pixels: two pixels as eight 16-bit lanes

// @ts-ignore: decorator
@inline
function low(pixels: v128): v128 {
  return i16x8.extend_low_i8x16_u(pixels);
}

// @ts-ignore: decorator
@inline
function high(pixels: v128): v128 {
  return i16x8.extend_high_i8x16_u(pixels);
}

// @ts-ignore: decorator
@inline
function alphas(two: v128): v128 {
  return v128.shuffle<i16>(two, two, 3, 3, 3, 3, 7, 7, 7, 7);
}

/** (a · b + 128) / 256, for products up to 255 · 256. */
// @ts-ignore: decorator
@inline
function times256(a: v128, b: v128): v128 {
  return i16x8.shr_u(i16x8.add(i16x8.mul(a, b), i16x8.splat(128)), 8);
}

/** a · b / 255, rounded. */
// @ts-ignore: decorator
@inline
function times255(a: v128, b: v128): v128 {
  const product = i16x8.add(i16x8.mul(a, b), i16x8.splat(128));
  return i16x8.shr_u(i16x8.add(product, i16x8.shr_u(product, 8)), 8);
}

/** From a to b by a share of 0 to 128. */
// @ts-ignore: decorator
@inline
function mix(a: v128, b: v128, share: v128): v128 {
  const way = i16x8.mul(i16x8.sub(b, a), share);
  return i16x8.add(a, i16x8.shr_s(i16x8.add(way, i16x8.splat(64)), 7));
}

/** How far a position with sixteen bits after the point is on its way to the next pixel. */
// @ts-ignore: decorator
@inline
function shareOf(position: i32): v128 {
  return i16x8.splat(<i16>((position >> 9) & 127));
}

/** Mixes two pairs of neighbours, each by its position: two finished pixels. */
// @ts-ignore: decorator
@inline
function mixNeighbours(first: v128, second: v128, u: i32, nextU: i32): v128 {
  return mix(
    v128.shuffle<i16>(first, second, 0, 1, 2, 3, 8, 9, 10, 11),
    v128.shuffle<i16>(first, second, 4, 5, 6, 7, 12, 13, 14, 15),
    v128.shuffle<i16>(shareOf(u), shareOf(nextU), 0, 1, 2, 3, 8, 9, 10, 11));
}

// ---------------------------------------------------------------------------------------------
// Composing

@unmanaged
class Layer {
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

@unmanaged
class ComposeJob {
  target: usize;
  stride: i32;
  width: i32;
  height: i32;
  /** What the target is filled with first, unless the lowest layer covers it all. */
  background: u32;
  covered: i32;
  layers: usize;
  count: i32;
  /** Where the same picture goes as planar 4:2:0, or 0. Bands then hold whole pairs of rows. */
  planar: usize;
}

function composeRows(job: ComposeJob, first: i32, end: i32, scratch: usize): void {
  const width = job.width;
  const background = i32x4.splat(job.background);
  for (let y = first; y < end; y++) {
    const row = job.target + <usize>y * job.stride;
    if (!job.covered) {
      const rowEnd = row + job.stride;
      for (let at = row; at < rowEnd; at += 16) v128.store(at, background);
    }
    for (let index = 0; index < job.count; index++) {
      const layer = changetype<Layer>(job.layers + <usize>index * offsetof<Layer>());
      if (y >= layer.startRow && y < layer.endRow) drawLayer(layer, row, width, y, scratch);
    }
    if (job.planar) {
      // A last column without a partner is its own.
      if (width & 1) store<u32>(row + (<usize>width << 2), load<u32>(row + (<usize>(width - 1) << 2)));
      storeLuma(row, job.planar + <usize>y * width, width, scratch);
      if (y & 1 || y == job.height - 1) {
        const columns = (width + 1) >> 1;
        const rows = (job.height + 1) >> 1;
        const blue = job.planar + <usize>width * job.height + <usize>(y >> 1) * columns;
        storeChroma(y & 1 ? row - job.stride : row, row, blue, blue + <usize>columns * rows, columns, scratch);
      }
    }
  }
}

function drawLayer(layer: Layer, row: usize, width: i32, y: i32, scratch: usize): void {
  const ux = layer.ux;
  const vx = layer.vx;
  const turned = layer.uy != 0 || vx != 0;
  // Where the centre of the row's first pixel lies in the picture.
  const centre: f32 = <f32>y + 0.5;
  const u = layer.uy * centre + layer.u0 + ux * 0.5;
  const v = layer.vy * centre + layer.v0 + vx * 0.5;

  // Edges of turned pictures are soft over one pixel of the target.
  const uSize: f32 = turned ? sqrt(ux * ux + layer.uy * layer.uy) : 0;
  const vSize: f32 = turned ? sqrt(vx * vx + layer.vy * layer.vy) : 0;
  const left = layer.left - uSize * 0.5;
  const right = layer.right + uSize * 0.5;
  const top = layer.top - vSize * 0.5;
  const bottom = layer.bottom + vSize * 0.5;
  let from: f32 = 0;
  let to: f32 = <f32>width;
  if (abs(ux) > 1e-7) {
    const one = (left - u) / ux;
    const other = (right - u) / ux;
    from = max(from, min(one, other));
    to = min(to, max(one, other));
  } else if (u < left || u >= right) return;
  if (abs(vx) > 1e-7) {
    const one = (top - v) / vx;
    const other = (bottom - v) / vx;
    from = max(from, min(one, other));
    to = min(to, max(one, other));
  } else if (v < top || v >= bottom) return;
  const first = <i32>ceil(from);
  const count = min(<i32>ceil(to), width) - first;
  if (count <= 0) return;

  const firstU = u + ux * <f32>first;
  const firstV = v + vx * <f32>first;
  const target = row + (<usize>first << 2);
  const plain = layer.blending == 0 && layer.opacity == 256;
  let line = scratch;
  if (!turned && ux == 1 && layer.vy == 1 && floor(firstU) + 0.5 == firstU && floor(firstV) + 0.5 == firstV) {
    line = layer.pixels + <usize>firstV * layer.stride + (<usize>firstU << 2);
  } else if (layer.nearest) {
    sampleNearest(layer, firstU, firstV, count, line);
  } else if (turned) {
    sampleTurned(layer, firstU, firstV, count, line);
  } else {
    sampleUpright(layer, firstU, firstV, count, line);
  }
  if (turned) softenEnds(layer, firstU, firstV, 1 / uSize, 1 / vSize, count, line);

  if (plain && layer.opaque && !turned) memory.copy(target, line, <usize>count << 2);
  else if (layer.blending == 0) layOver(target, line, count, layer.opacity);
  else blend(target, line, count, layer.opacity, layer.blending);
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

function sampleNearest(layer: Layer, firstU: f32, firstV: f32, count: i32, line: usize): void {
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
function sampleUpright(layer: Layer, firstU: f32, firstV: f32, count: i32, line: usize): void {
  let v = fixed(firstV - 0.5);
  v = within(v, layer.firstRow << 16, layer.lastRow << 16);
  const ux = fixed(layer.ux);
  let u = fixed(firstU - 0.5);
  const lastU = u + ux * (count - 1);
  const leftmost = within(min(u, lastU) >> 16, layer.firstColumn, layer.lastColumn);
  const rightmost = within((max(u, lastU) >> 16) + 1, layer.firstColumn, layer.lastColumn);

  // The mixed row has two more pixels on each side, so that no sample needs a look at the edge.
  const mixed = line + LINE_BYTES + 16;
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

function sampleTurned(layer: Layer, firstU: f32, firstV: f32, count: i32, line: usize): void {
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
function softenEnds(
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

function layOver(target: usize, line: usize, count: i32, opacity: i32): void {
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

function blend(target: usize, line: usize, count: i32, opacity: i32, mode: i32): void {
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

// ---------------------------------------------------------------------------------------------
// Planar 4:2:0, BT.709 in the limited range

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
function lumaOfEight(at: usize): v128 {
  const colours = i16x8(47, 157, 16, 0, 47, 157, 16, 0);
  const offset = i32x4.splat(16 * 256 + 128);
  const a = v128.load(at);
  const b = v128.load(at, 16);
  const words = i16x8.narrow_i32x4_u(
    i32x4.shr_u(i32x4.add(weighColours(low(a), high(a), colours), offset), 8),
    i32x4.shr_u(i32x4.add(weighColours(low(b), high(b), colours), offset), 8));
  return i8x16.narrow_i16x8_u(words, words);
}

function storeLuma(row: usize, target: usize, width: i32, scratch: usize): void {
  let column = 0;
  for (; column + 8 <= width; column += 8, row += 32) {
    v128.store64_lane(target + column, lumaOfEight(row), 0);
  }
  // The next row of the plane begins right after this one, and another thread may have written it.
  if (column < width) {
    v128.store64_lane(scratch, lumaOfEight(row), 0);
    memory.copy(target + column, scratch, width - column);
  }
}

/** Sums of two blocks of 2 x 2 pixels. */
// @ts-ignore: decorator
@inline
function twoBlocks(upper: usize, lower: usize): v128 {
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
function chromaOfFour(upper: usize, lower: usize): v128 {
  const blue = i16x8(-26, -86, 112, 0, -26, -86, 112, 0);
  const red = i16x8(112, -102, -10, 0, 112, -102, -10, 0);
  const offset = i32x4.splat(128 * 1024 + 512);
  const a = twoBlocks(upper, lower);
  const b = twoBlocks(upper + 16, lower + 16);
  const words = i16x8.narrow_i32x4_s(
    i32x4.shr_s(i32x4.add(weighColours(a, b, blue), offset), 10),
    i32x4.shr_s(i32x4.add(weighColours(a, b, red), offset), 10));
  return i8x16.narrow_i16x8_u(words, words);
}

function storeChroma(
  upper: usize, lower: usize, blue: usize, red: usize, columns: i32, scratch: usize,
): void {
  let column = 0;
  for (; column + 4 <= columns; column += 4, upper += 32, lower += 32) {
    const values = chromaOfFour(upper, lower);
    v128.store32_lane(blue + column, values, 0);
    v128.store32_lane(red + column, values, 1);
  }
  if (column < columns) {
    v128.store64_lane(scratch, chromaOfFour(upper, lower), 0);
    memory.copy(blue + column, scratch, columns - column);
    memory.copy(red + column, scratch + 4, columns - column);
  }
}

// ---------------------------------------------------------------------------------------------
// Making and changing pictures

@unmanaged
class HalveJob {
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
function halveRows(job: HalveJob, first: i32, end: i32): void {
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
class UnfoldJob {
  /** Planar 4:2:0, BT.709 in the limited range, without padding. */
  planar: usize;
  width: i32;
  height: i32;
  target: usize;
  stride: i32;
}

/** From planar 4:2:0 to RGBA, eight pixels at a time. */
function unfoldRows(job: UnfoldJob, first: i32, end: i32): void {
  const width = job.width;
  const columns = (width + 1) >> 1;
  const rows = (job.height + 1) >> 1;
  const opaque = i8x16.splat(-1);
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
        i16x8.q15mulr_sat_s(red, i16x8.splat(29372))), 5);
      const g = i16x8.shr_s(i16x8.sub_sat_s(i16x8.sub_sat_s(i16x8.add(light, half),
        i16x8.q15mulr_sat_s(red, i16x8.splat(8731))),
        i16x8.q15mulr_sat_s(blue, i16x8.splat(3494))), 5);
      // 2.1124 is more than a sixteen-bit fraction can double: add the whole part apart.
      const b = i16x8.shr_s(i16x8.add_sat_s(i16x8.add_sat_s(i16x8.add(light, half), i16x8.shr_s(blue, 1)),
        i16x8.q15mulr_sat_s(blue, i16x8.splat(18225))), 5);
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

@unmanaged
class PremultiplyJob {
  /** Straight RGBA without padding. */
  source: usize;
  width: i32;
  target: usize;
  stride: i32;
}

function premultiplyRows(job: PremultiplyJob, first: i32, end: i32): void {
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

// ---------------------------------------------------------------------------------------------
// Filters: from one picture to another of the same size

@unmanaged
class RecolourJob {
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
function recolourRows(job: RecolourJob, first: i32, end: i32): void {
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
class KeyJob {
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
function keyOutRows(job: KeyJob, first: i32, end: i32): void {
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
class SharpenJob {
  source: usize;
  sourceStride: i32;
  width: i32;
  height: i32;
  target: usize;
  targetStride: i32;
  /** 0 to 32 for none to all of the difference to the neighbours. */
  amount: i32;
}

function sharpenRows(job: SharpenJob, first: i32, end: i32): void {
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

/** Scratch memory of a thread: two lines, the second with some room around it. */
const LINE_BYTES: usize = 65536 + 64;
