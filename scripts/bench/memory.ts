/*
 * Starts the studio on a display of its own, waits for a usable editor and adds up the memory of
 * the studio's processes. The notes split the sum by matching command lines against the patterns,
 * while the figure also holds processes that match none of them.
 */
import { existsSync, readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { startDisplay } from 'test/helpers/display';
import { type RunningProcess, RunningStudio, waitFor } from 'test/helpers/studio';
import { requireBrowser } from 'util/find-browser.mjs';
import { sleep } from 'util/time';
import { isEditorUsable } from './studio/usable-editor';

/** What counts as one part of the program, by its command line. */
const parts = {
  'main process': /dist\/main/,
  worker: /dist\/worker/,
  engine: /dist\/engine/,
  pages: /--type=renderer/,
  'rest of the browser': new RegExp(dirname(requireBrowser())),
};

/** Memory that several processes share counts once, split between them. One that has ended has none. */
function megabytes({ pid }: RunningProcess) {
  // Pss divides each shared page among the processes that map it. The kernel gives kB, so 204800
  // becomes 200 MB; without the file or the line the result is 0.
  const file = `/proc/${pid}/smaps_rollup`;
  const text = existsSync(file) ? readFileSync(file, 'utf8') : '';
  return Number(/^Pss:\s+(\d+)/m.exec(text)?.[1] ?? 0) / 1024;
}

const sum = (processes: RunningProcess[]) =>
  processes.reduce((total, running) => total + megabytes(running), 0);

async function run() {
  const display = await startDisplay();
  const studio = new RunningStudio({ environment: display.environment });
  try {
    // An evaluation that fails during the start counts as "not yet" and doesn't end the run.
    await waitFor('the editor', () => studio.evaluate('main', isEditorUsable).catch(() => false));
    await sleep(5000);
    const { processes } = studio;
    const notes = Object.entries(parts).map(([name, command], index, all) => {
      // A command line may match several patterns. The first match in the order of `parts` takes
      // the process, so none is counted twice and reordering the entries can move memory between
      // them.
      const earlier = all.slice(0, index);
      const members = processes.filter(
        running =>
          command.test(running.command) &&
          !earlier.some(([, other]) => other.test(running.command)),
      );
      return `${name}: ${Math.round(sum(members))} MB`;
    });
    return { figure: sum(processes), notes };
  } finally {
    await studio.closeAndRemoveData();
    await display.stop();
  }
}

export default { name: 'memory', goal: 800, unit: 'MB', run };
