import { rmSync } from 'node:fs';
import { startDisplay } from '../../test/display';
import { RunningStudio, waitFor } from '../../test/studio';

const runs = 5;

/** From the page: when it painted first, on the clock of the machine. */
const firstPaint = `performance.getEntriesByName('first-contentful-paint')
  .map(({ startTime }) => performance.timeOrigin + startTime)[0]`;

async function measure(environment: NodeJS.ProcessEnv, folder?: string) {
  const start = Date.now();
  const studio = new RunningStudio({ environment, folder });
  const painted = await waitFor('the first paint', () => studio.evaluate<number>('main', firstPaint));
  await studio.close();
  return { time: painted - start, folder: studio.folder };
}

async function run() {
  const display = await startDisplay();
  const first = await measure(display.environment);
  const times: number[] = [];
  for (let i = 0; i < runs; i++) {
    times.push((await measure(display.environment, first.folder)).time);
  }
  rmSync(first.folder, { recursive: true });
  await display.stop();
  times.sort((a, b) => a - b);
  return {
    figure: times[Math.floor(runs / 2)],
    notes: [
      `from the start of the process to the main window's first paint, median of ${runs}`,
      `the first start with a new folder: ${Math.round(first.time)} ms`,
    ],
  };
}

export default { name: 'start', goal: 1500, unit: 'ms', run };
