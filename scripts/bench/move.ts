import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { EditorCommandsService } from 'services/editor-commands';
import type { ScenesService } from 'services/scenes';
import { runnerImport } from 'vite';
import { fillScene } from './studio/crowded-scene';
import { median } from './studio/median';

const itemCount = 1000;
const movedCount = 50;
/** Of a tree as high as the window. */
const rowsInSight = 30;
const steps = 300;

/** Each window has modules of its own, as it has in the studio. */
async function importAlone() {
  const file = join(import.meta.dirname, 'studio/window.ts');
  const { module } = await runnerImport<typeof import('./studio/window')>(file, {
    resolve: { tsconfigPaths: true },
  });
  return module.startWindow;
}

/**
 * One step of a drag: the worker moves the items in the engine and in the state, and two windows take the
 * change over, one of them with the watches of the source tree and the mixer. The figure adds up what runs
 * side by side in the studio.
 */
async function run() {
  const folder = mkdtempSync(join(tmpdir(), 'move-'));
  try {
    const outbox: [channel: string, text: string][] = [];
    const worker = await (await importAlone())('worker', folder, (...message) =>
      outbox.push(message),
    );
    const windows = await Promise.all(
      ['main', 'child'].map(async id => (await importAlone())(id, folder, () => undefined)),
    );
    const scene = fillScene(worker, itemCount);
    const moved = scene.getSelection(scene.getNodesIds().slice(-movedCount));
    const editor = worker.getService<EditorCommandsService>('EditorCommandsService');
    const turn = () => new Promise(resolve => setImmediate(resolve));
    await turn();
    for (const window of windows) {
      worker.receive('store-sendState', '[0]');
      const [channel, text] = outbox.splice(0).at(-1)!;
      window.receive(channel, JSON.stringify(JSON.parse(text).slice(1)));
    }

    const scenes = windows[0].getService<ScenesService>('ScenesService');
    if (windows[0].watchLists(rowsInSight) !== itemCount) throw new Error('The window lacks items');

    const times = { worker: [] as number[], windows: [] as number[], all: [] as number[] };
    for (let step = 0; step < steps; step++) {
      const start = performance.now();
      editor.executeCommand('MoveItemsCommand', moved, { x: 1 });
      await turn(); // the changes of one turn go out together
      const sending = performance.now();
      const changes = outbox.splice(0).filter(([channel]) => channel === 'store-mutation');
      for (const window of windows) {
        for (const [channel, text] of changes) window.receive(channel, text);
        window.store.flush();
      }
      const end = performance.now();
      times.worker.push(sending - start);
      times.windows.push(end - sending);
      times.all.push(end - start);
    }
    const item = scenes.views.getSceneItem(moved.getIds()[0])!;
    if (item.transform.position.x < steps) throw new Error('The window did not follow');
    await worker.close();
    return {
      figure: median(times.all),
      notes: [
        `the worker: ${median(times.worker).toFixed(2)} ms`,
        `both windows: ${median(times.windows).toFixed(2)} ms`,
      ],
    };
  } finally {
    rmSync(folder, { recursive: true });
  }
}

export default { name: 'move', goal: 4, unit: 'ms', run };
