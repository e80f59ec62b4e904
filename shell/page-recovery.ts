import { sleep } from 'util/time';
import type { BrowserWindow } from './window';

/** Time enough to learn that the window is closing, or that its page has crashed. */
const firstWait = 250;
const longestWait = 8000;

/**
 * A page that has lost its socket looks as ever, and none of its calls works: so it is when the
 * browser's network process has ended. One that was loading just then never gets further. Either
 * is loaded again, until the browser gets through.
 */
export async function reloadUntilReached(window: BrowserWindow, prepare: () => Promise<unknown>) {
  for (let wait = firstWait; ; wait = Math.min(wait * 2, longestWait)) {
    await sleep(wait);
    if (!window.channel.isCutOff) return;
    await prepare().catch(() => {}); // the next round tries again
    if (window.channel.isCutOff) window.reload();
  }
}
