import { execFile } from 'node:child_process';

/** Sway lays windows of X programs in the middle, whatever place they ask for. Its own command moves them. */
export function moveInSway(window: number, x: number, y: number) {
  if (!process.env.SWAYSOCK) return;
  const command = `[id=${window}] move absolute position ${x} ${y}`;
  execFile('swaymsg', [command], error => {
    if (error) console.warn('Sway did not move a window:', error.message);
  });
}
