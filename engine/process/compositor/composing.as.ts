import { blend, layOver } from './blending.as';
import { storeChroma, storeLuma } from './planar.as';
import { Layer, sampleNearest, sampleTurned, sampleUpright, softenEnds } from './sampling.as';

@unmanaged
export class ComposeJob {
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
  isBt601: i32;
}

export function composeRows(job: ComposeJob, first: i32, end: i32, scratch: usize): void {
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
      storeLuma(row, job.planar + <usize>y * width, width, scratch, job.isBt601);
      if (y & 1 || y == job.height - 1) {
        const columns = (width + 1) >> 1;
        const rows = (job.height + 1) >> 1;
        const blue = job.planar + <usize>width * job.height + <usize>(y >> 1) * columns;
        storeChroma(y & 1 ? row - job.stride : row, row, blue, blue + <usize>columns * rows, columns, scratch, job.isBt601);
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
