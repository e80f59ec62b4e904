/*
 * Builds a small worker and its pages, opens three windows and measures how fast a flood of
 * changes gets through to them. This process passes the messages on: the worker's changes go to
 * each registered window, and a window's first state goes to that window alone. Each window
 * reports how many changes it has applied, and the clock stops when all have reached the full
 * count.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createShell } from 'shell/index';
import { buildPages, buildProgram } from 'shell/page.fixture/build';
import type { ShellWindow } from 'shell/types';
import { WorkerProcess } from 'shell/worker-process';
import { createStartRecord } from 'test/helpers/start-record';
import { sleep } from 'util/time';

const changeCount = 300_000;
const windowIds = ['main', 'child', 'other'];

/** From the worker's first change until all windows have applied the last one. */
async function run() {
  const folder = await mkdtemp(join(tmpdir(), 'state-'));
  const sources = join(import.meta.dirname, 'state');
  const config = { configFile: join(sources, 'vite.config.mjs') };
  const [pagesFolder, module] = await Promise.all([
    buildPages(sources, join(folder, 'pages'), config),
    buildProgram(join(sources, 'worker.ts'), join(folder, 'worker'), config),
  ]);
  const startRecord = (windowId: string) =>
    createStartRecord(windowId, folder, { env: { BUILD_MODE: 'production' } });
  const log = (level: string, message: string) => console.error(level, message);

  const windows = new Map<number, ShellWindow>();
  // Set just before the run, since the handler below is created earlier but needs it only when the
  // last window is done.
  let finish: () => void;
  const applied = new Map<number, number>();
  const worker = new WorkerProcess({
    module,
    startRecord: startRecord('worker'),
    log,
    // `store-state` answers one window, named by the id that was sent along with
    // `store-sendState`.
    handle: (channel, [first, second]) => {
      if (channel === 'store-mutation') {
        for (const window of windows.values()) window.send(channel, first);
      }
      if (channel === 'store-state') windows.get(first as number)?.send(channel, second);
    },
  });
  const shell = await createShell({
    pagesFolder,
    profileFolder: join(folder, 'profile'),
    startRecord: url => startRecord(url.searchParams.get('windowId') ?? ''),
    log,
    // Registering puts the window on the list for changes before its state is requested, so
    // changes made in between reach it as well.
    handle: (from, channel, [count]) => {
      if (channel === 'store-register') {
        windows.set(from.id, from);
        worker.send('store-sendState', from.id);
      }
      if (channel !== 'applied') return;
      // Kept by window, so a repeated report replaces the earlier one and can't count for two
      // windows.
      applied.set(from.id, count as number);
      const all = [...applied.values()].filter(value => value === changeCount);
      if (all.length === windowIds.length) finish();
    },
  });
  try {
    for (const windowId of windowIds) {
      await shell.openWindow({ url: `/?windowId=${windowId}`, show: true });
    }
    // An open window may not have registered yet, and one that is missing here would get no
    // changes.
    while (windows.size < windowIds.length) await sleep(50);
    const finished = new Promise<void>(resolve => {
      finish = resolve;
    });
    // Windows and their first states are requested before the clock starts, so opening them
    // doesn't count.
    const start = performance.now();
    worker.send('run', changeCount);
    await finished;
    const seconds = (performance.now() - start) / 1000;
    // 300,000 changes in 1.5 s give 200,000 a second, exactly the goal.
    return {
      figure: Math.round(changeCount / seconds),
      notes: [`${changeCount} changes in ${seconds.toFixed(2)} s`],
    };
  } finally {
    // The folder goes last, because it holds the browser's profile and the built worker, both in
    // use until then.
    await shell.quit();
    worker.destroy();
    await rm(folder, { recursive: true, force: true });
  }
}

export default { name: 'state', goal: 200_000, unit: 'records a second', run };
