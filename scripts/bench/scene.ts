/*
 * Fills a scene twice in one worker window and times both rounds. The first, with cold code, is
 * the figure; the second shows what remains once the code is warm. The callback adds up the length
 * of every text sent out.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fillScene } from './studio/crowded-scene';
import { startWindow } from './studio/window';

const itemCount = 1000;

/** Items added one by one in the worker, each with its place, its events and its selection. */
async function run() {
  const folder = mkdtempSync(join(tmpdir(), 'scene-'));
  try {
    let sent = 0;
    const worker = await startWindow('worker', folder, (_, text) => {
      sent += text.length;
    });
    const start = performance.now();
    fillScene(worker, itemCount);
    const figure = performance.now() - start;
    const again = performance.now();
    fillScene(worker, itemCount);
    const warm = performance.now() - again;
    // Changes go out at the end of a turn, so this lets them reach `sent` before the worker
    // closes.
    await new Promise(resolve => setImmediate(resolve));
    await worker.close();
    // Both rounds count in `sent`, hence the 2: a total of 1,000,000 characters gives 500 an item.
    return {
      figure,
      notes: [
        `the same again, with warm code: ${Math.round(warm)} ms`,
        `sent to the windows: ${Math.round(sent / 2 / itemCount)} bytes an item`,
      ],
    };
  } finally {
    rmSync(folder, { recursive: true });
  }
}

export default { name: 'scene', goal: 500, unit: 'ms', run };
