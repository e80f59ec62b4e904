import { execFile } from 'node:child_process';

/** Settled when it is done, or was refused. No window waits longer for it. */
function tellSway(command: string): Promise<void> {
  if (!process.env.SWAYSOCK) return Promise.resolve();
  return new Promise(resolve => {
    execFile('swaymsg', [command], { timeout: 2000 }, error => {
      if (error) console.warn(`Sway did not follow "${command}":`, error.message);
      resolve();
    });
  });
}

/** Sway lays windows of X programs in the middle, whatever place they ask for. Its own command moves them. */
export const moveInSway = (window: number, x: number, y: number) =>
  tellSway(`[id=${window}] move absolute position ${x} ${y}`);

/** Sway gives the keys to each window that appears, also to one that asks for none, unless it knows of it. */
export const appearQuietlyInSway = (window: number) => tellSway(`no_focus [id=${window}]`);
