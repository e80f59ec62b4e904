/**
 * The loops over pixels, in AssemblyScript with SIMD; compiled by scripts/build-compositor.mjs.
 *
 * Pictures are premultiplied RGBA. A row begins `stride` bytes after the one before, and a stride
 * is a multiple of 32 bytes, so that whole vectors can be read and written up to a row's end.
 *
 * Every job is cut into bands of rows, which the threads take from one shared counter. The records of
 * the jobs are written by compositor.ts: the order of their members is the order of the words there.
 */

import { ComposeJob, composeRows } from './composing.as';
import { CopyJob, HalveJob, halveRows, premultiplyRows, reorderRows } from './copying.as';
import { DeinterlaceJob, deinterlaceRows } from './deinterlacing.as';
import { KeyJob, keyOutRows, RecolourJob, recolourRows, SharpenJob, sharpenRows } from './filters.as';
import { UnfoldJob, unfoldRows } from './planar.as';
import { ScaleJob, scaleRows } from './scaling.as';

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

const controlAt: usize = 4096;
const jobAt: usize = 4160;

/** Runs in every helping thread, for ever. `scratch` is memory of its own. */
export function help(scratch: usize): void {
  const control = changetype<Control>(controlAt);
  let seen = 0;
  while (true) {
    atomic.wait<i32>(controlAt, seen, -1);
    seen = atomic.load<i32>(controlAt);
    atomic.add<i32>(controlAt + offsetof<Control>('active'), 1);
    if (atomic.load<i32>(controlAt + offsetof<Control>('open'))) takeBands(control, scratch);
    atomic.sub<i32>(controlAt + offsetof<Control>('active'), 1);
    atomic.notify(controlAt + offsetof<Control>('active'), 1);
  }
}

/** Carries out the job that lies in memory, with the help of the threads that wake in time. */
export function run(scratch: usize): void {
  const control = changetype<Control>(controlAt);
  const open = controlAt + offsetof<Control>('open');
  const active = controlAt + offsetof<Control>('active');
  atomic.store<i32>(controlAt + offsetof<Control>('nextRow'), 0);
  atomic.store<i32>(open, 1);
  atomic.add<i32>(controlAt, 1);
  atomic.notify(controlAt, -1);
  takeBands(control, scratch);
  atomic.store<i32>(open, 0);
  for (let count = atomic.load<i32>(active); count > 0; count = atomic.load<i32>(active)) {
    atomic.wait<i32>(active, count, 1000000);
  }
}

/** The same for a job that is too small to wake anyone. */
export function runAlone(scratch: usize): void {
  const control = changetype<Control>(controlAt);
  doRows(control.kind, 0, control.rows, scratch);
}

function takeBands(control: Control, scratch: usize): void {
  const rows = control.rows;
  const step = control.rowsInBand;
  while (true) {
    const first = atomic.add<i32>(controlAt + offsetof<Control>('nextRow'), step);
    if (first >= rows) return;
    doRows(control.kind, first, min(first + step, rows), scratch);
  }
}

function doRows(kind: i32, first: i32, end: i32, scratch: usize): void {
  if (kind == 0) composeRows(changetype<ComposeJob>(jobAt), first, end, scratch);
  else if (kind == 1) halveRows(changetype<HalveJob>(jobAt), first, end);
  else if (kind == 2) unfoldRows(changetype<UnfoldJob>(jobAt), first, end);
  else if (kind == 3) premultiplyRows(changetype<CopyJob>(jobAt), first, end);
  else if (kind == 4) recolourRows(changetype<RecolourJob>(jobAt), first, end);
  else if (kind == 5) keyOutRows(changetype<KeyJob>(jobAt), first, end);
  else if (kind == 6) sharpenRows(changetype<SharpenJob>(jobAt), first, end);
  else if (kind == 7) reorderRows(changetype<CopyJob>(jobAt), first, end);
  else if (kind == 8) deinterlaceRows(changetype<DeinterlaceJob>(jobAt), first, end, scratch);
  else if (kind == 9) scaleRows(changetype<ScaleJob>(jobAt), first, end, scratch);
}
