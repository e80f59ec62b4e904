/** Gives a picture another size. Each pixel is mixed from six rows and six columns around its place. */
@unmanaged
export class ScaleJob {
  source: usize;
  sourceStride: i32;
  target: usize;
  targetStride: i32;
  width: i32;
  // No sample is taken from outside these.
  firstColumn: i32;
  firstRow: i32;
  lastColumn: i32;
  lastRow: i32;
  /** For each place between two pixels eight weights, of which the first six count. */
  columnWeights: usize;
  rowWeights: usize;
  // From the target to the source: u = ux · x + u0, v = vy · y + v0.
  ux: f32;
  u0: f32;
  vy: f32;
  v0: f32;
}

/** What the mixed row has on each side, so that no sample needs a look at the edge. */
const margin: usize = 8;
const pixelBytes: usize = 8;

export function scaleRows(job: ScaleJob, first: i32, end: i32, scratch: usize): void {
  const ux = <i32>(job.ux * 65536);
  const firstU = <i32>((job.u0 + job.ux * 0.5 - 0.5) * 65536);
  const lastU = firstU + ux * (job.width - 1);
  const left = min(max((min(firstU, lastU) >> 16) - 2, job.firstColumn), job.lastColumn);
  const right = min(max((max(firstU, lastU) >> 16) + 3, job.firstColumn), job.lastColumn);
  const mixed = scratch + margin * pixelBytes;
  const length = <usize>(right - left + 1) * 4;
  for (let y = first; y < end; y++) {
    mixRows(job, job.vy * (<f32>y + 0.5) + job.v0 - 0.5, <usize>left << 2, length, mixed);
    mixColumns(job, firstU - (left << 16), ux, mixed, job.target + <usize>y * job.targetStride);
  }
}

// @ts-ignore: decorator
@inline
function rowAt(job: ScaleJob, row: i32, offset: usize): usize {
  return job.source + <usize>min(max(row, job.firstRow), job.lastRow) * job.sourceStride + offset;
}

/** To sixteen bits a colour, six of them after the point. */
function mixRows(job: ScaleJob, position: f32, offset: usize, length: usize, mixed: usize): void {
  const v = <i32>(position * 65536);
  const weights = job.rowWeights + <usize>((v >> 10) & 63) * 16;
  const outer = v128.load32_splat(weights);
  const inner = v128.load32_splat(weights, 4);
  const other = v128.load32_splat(weights, 8);
  const row = v >> 16;
  const r0 = rowAt(job, row - 2, offset);
  const r1 = rowAt(job, row - 1, offset);
  const r2 = rowAt(job, row, offset);
  const r3 = rowAt(job, row + 1, offset);
  const r4 = rowAt(job, row + 2, offset);
  const r5 = rowAt(job, row + 3, offset);
  const rounding = i32x4.splat(128);
  for (let at: usize = 0; at < length; at += 8) {
    const a = v128.load8x8_u(r0 + at);
    const b = v128.load8x8_u(r1 + at);
    const c = v128.load8x8_u(r2 + at);
    const d = v128.load8x8_u(r3 + at);
    const e = v128.load8x8_u(r4 + at);
    const f = v128.load8x8_u(r5 + at);
    const one = i32x4.add(rounding, i32x4.add(i32x4.dot_i16x8_s(firstPairs(a, b), outer),
      i32x4.add(i32x4.dot_i16x8_s(firstPairs(c, d), inner), i32x4.dot_i16x8_s(firstPairs(e, f), other))));
    const two = i32x4.add(rounding, i32x4.add(i32x4.dot_i16x8_s(lastPairs(a, b), outer),
      i32x4.add(i32x4.dot_i16x8_s(lastPairs(c, d), inner), i32x4.dot_i16x8_s(lastPairs(e, f), other))));
    v128.store(mixed + (at << 1), i16x8.narrow_i32x4_s(i32x4.shr_s(one, 8), i32x4.shr_s(two, 8)));
  }
  const before = load<u64>(mixed);
  const end = mixed + (length << 1);
  const after = load<u64>(end - pixelBytes);
  for (let at: usize = 0; at < margin * pixelBytes; at += pixelBytes) {
    store<u64>(mixed - pixelBytes - at, before);
    store<u64>(end + at, after);
  }
}

function mixColumns(job: ScaleJob, firstU: i32, ux: i32, mixed: usize, target: usize): void {
  let u = firstU;
  // The last one may lie past the end, in the padding of the row.
  for (const end = target + (<usize>job.width << 2); target < end; target += 8) {
    const one = mixAround(mixed, u, job.columnWeights);
    u += ux;
    const two = mixAround(mixed, target + 4 < end ? u : 0, job.columnWeights);
    u += ux;
    const both = i16x8.narrow_i32x4_s(one, two);
    // No colour is stronger than its alpha.
    const most = v128.shuffle<i16>(both, both, 3, 3, 3, 3, 7, 7, 7, 7);
    const pixels = i16x8.min_s(both, most);
    v128.store64_lane(target, i8x16.narrow_i16x8_u(pixels, pixels), 0);
  }
}

// @ts-ignore: decorator
@inline
function mixAround(mixed: usize, u: i32, weights: usize): v128 {
  const from = mixed + <usize>((u >> 16) - 2) * pixelBytes;
  const columns = weights + <usize>((u >> 10) & 63) * 16;
  const sum = i32x4.add(
    i32x4.add(i32x4.splat(1 << 19), i32x4.dot_i16x8_s(neighbours(from), v128.load32_splat(columns))),
    i32x4.add(
      i32x4.dot_i16x8_s(neighbours(from + 16), v128.load32_splat(columns, 4)),
      i32x4.dot_i16x8_s(neighbours(from + 32), v128.load32_splat(columns, 8))));
  return i32x4.shr_s(sum, 20);
}

/** Two pixels, colour beside colour. */
// @ts-ignore: decorator
@inline
function neighbours(at: usize): v128 {
  const two = v128.load(at);
  return v128.shuffle<i16>(two, two, 0, 4, 1, 5, 2, 6, 3, 7);
}

// @ts-ignore: decorator
@inline
function firstPairs(a: v128, b: v128): v128 {
  return v128.shuffle<i16>(a, b, 0, 8, 1, 9, 2, 10, 3, 11);
}

// @ts-ignore: decorator
@inline
function lastPairs(a: v128, b: v128): v128 {
  return v128.shuffle<i16>(a, b, 4, 12, 5, 13, 6, 14, 7, 15);
}
