/*
 * Has a fresh engine record the busy scene, then divides the processor use of its whole process
 * tree by that of its x264 processes. A figures report on either side of the measurement bounds
 * the frame counts to about the same span.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { availableParallelism, tmpdir } from 'node:os';
import { join } from 'node:path';
import { Engine } from './engine/engine';
import { allCores, describeCores, measureCores } from './engine/processors';
import { recordBusyScene } from './engine/scene';

const seconds = 27;

/** Composes and records 1080p at 60 frames a second, and compares the work to x264's own. */
async function run() {
  const folder = mkdtempSync(join(tmpdir(), 'compose-'));
  const engine = new Engine();
  try {
    await engine.report('ready');
    await recordBusyScene(engine, folder);
    const before = await engine.report('figures');
    const cores = await measureCores(engine.id, seconds);
    const after = await engine.report('figures');

    // Differences leave out whatever was skipped while the scene settled.
    const skipped = after.contexts[0].skippedFrames - before.contexts[0].skippedFrames;
    const encoded = after.contexts[0].encodedFrames - before.contexts[0].encodedFrames;
    // With 2.7 cores in all and 1.5 for x264, the figure is 1.8; without an x264 process it is
    // NaN.
    return {
      figure: allCores(cores) / (cores.x264 ?? Number.NaN),
      notes: [
        `cores: ${describeCores(cores)}; the machine has ${availableParallelism()}`,
        `frames after the third second: ${encoded} encoded, ${skipped} skipped (goal 0)`,
      ],
    };
  } finally {
    // The recording is still running here, so the engine has to end before its folder goes.
    await engine.close();
    rmSync(folder, { recursive: true });
  }
}

export default { name: 'compose', goal: 1.8, unit: 'times x264', run };
