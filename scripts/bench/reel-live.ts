/*
 * Measures how much exporting a reel disturbs a live engine that is recording a busy scene. It
 * reads the engine's count of skipped frames around the export, then again after an equally long
 * wait without one. The figure is the difference between the two stretches.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { sleep } from 'util/time';
import { Engine } from './engine/engine';
import { recordBusyScene } from './engine/scene';
import { exportAsStandard, makeReplays } from './reel/standard';

/** What the row `compose` skips while a reel is exported, beyond what it skips in as long a time without. */
async function run() {
  const folder = mkdtempSync(join(tmpdir(), 'bench-reel-'));
  const engine = new Engine();
  const skippedSoFar = async () => (await engine.report('figures')).contexts[0].skippedFrames;
  try {
    await engine.report('ready');
    const clips = await makeReplays(folder);
    await recordBusyScene(engine, folder);

    const before = await skippedSoFar();
    const { seconds } = await exportAsStandard(clips, 'cube', folder);
    const between = await skippedSoFar();
    await sleep(seconds * 1000);
    // Counts of 10, 18 and 21 give 8 during the export and 3 without, so a figure of 5. It can be
    // negative when the export wasn't the worse stretch.
    const [during, without] = [between - before, (await skippedSoFar()) - between];
    return {
      figure: during - without,
      notes: [
        `skipped in ${seconds.toFixed(0)} s: ${during} during the export, ${without} without`,
      ],
    };
  } finally {
    await engine.close();
    rmSync(folder, { recursive: true });
  }
}

export default { name: 'reel-live', goal: 5, unit: 'more frames skipped', run };
