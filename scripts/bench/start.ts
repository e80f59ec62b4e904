/*
 * Compares how long the studio takes to show a usable editor with how long the bare browser takes
 * to paint one line of text. Both are started in turn within each round, so a change in the
 * machine's load affects them alike. The figure is the ratio of the two medians, which depends
 * less on the speed of the machine than the times do.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startDisplay } from 'test/helpers/display';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { BrowserPipe } from 'util/browser-pipe';
import { median } from './studio/median';
import { isEditorUsable } from './studio/usable-editor';

const runs = 5;

/** In a page: when it painted first, on the clock of the machine. */
const firstPaint = `performance.getEntriesByName('first-contentful-paint')
  .map(({ startTime }) => performance.timeOrigin + startTime)[0]`;

/** In a page: when the whole editor was painted. Asked later, it answers later. */
const completeFrame = `${isEditorUsable} &&
  new Promise(resolve => requestAnimationFrame(() => setTimeout(() => resolve(Date.now()))))`;

async function startStudio(folder: string, environment: NodeJS.ProcessEnv) {
  // The pages answer in epoch milliseconds too, so this can be subtracted from their times.
  const start = Date.now();
  const studio = new RunningStudio({ environment, folder });
  // While the window is still starting, the evaluation may fail; that counts as no answer yet.
  const ask = (expression: string) =>
    waitFor(expression, () => studio.evaluate<number>('main', expression).catch(() => null));
  // Asked first, because the answer is the time of the next frame after the question. The first
  // paint stays on the page's record and can be read afterwards.
  const frame = (await ask(completeFrame)) - start;
  const paint = (await ask(firstPaint)) - start;
  await studio.close();
  return { paint, frame };
}

/** The same browser with one line of text. */
async function startBrowser(profileFolder: string, environment: NodeJS.ProcessEnv) {
  const start = Date.now();
  const flags = ['--app=data:text/html,text', '--ozone-platform=x11'];
  const browser = new BrowserPipe({ profileFolder, flags, environment });
  // Until the browser lists a page there is no target, and the wait goes on.
  const target = await waitFor('the page', async () => {
    const { targetInfos } = await browser.send('Target.getTargets');
    return targetInfos.find(({ type }) => type === 'page');
  });
  const page = await browser.attach(target.targetId);
  const paint = await waitFor('the first paint', () => page.evaluate<number>(firstPaint));
  await browser.close();
  return paint - start;
}

async function run() {
  const { environment, stop } = await startDisplay();
  const folder = mkdtempSync(join(tmpdir(), 'tarvo-start-'));
  try {
    // Kept out of the medians: it starts in an empty folder, while the later starts find what it
    // left there.
    const first = await startStudio(folder, environment);
    const paints: number[] = [];
    const frames: number[] = [];
    const browsers: number[] = [];
    for (let i = 0; i < runs; i++) {
      const { paint, frame } = await startStudio(folder, environment);
      paints.push(paint);
      frames.push(frame);
      // The browser gets a profile apart from the studio's files, but inside the folder that is
      // removed at the end.
      browsers.push(await startBrowser(join(folder, 'bare'), environment));
    }
    // A median of 1500 ms for the editor and 500 ms for the browser gives 3, within the goal of
    // 3.5.
    return {
      figure: median(frames) / median(browsers),
      notes: [
        `start of the process to the usable editor, median of ${runs}: ${Math.round(median(frames))} ms (goal 3000)`,
        `to its first paint: ${Math.round(median(paints))} ms`,
        `the browser alone to its first paint of one line of text: ${Math.round(median(browsers))} ms`,
        `the first start in a new folder: ${Math.round(first.frame)} ms`,
      ],
    };
  } finally {
    rmSync(folder, { recursive: true, force: true });
    await stop();
  }
}

export default { name: 'start', goal: 3.5, unit: 'times', run };
