import { clamp } from 'util/clamp';

/** Up to this width a window has no room for the dock. */
const narrowWindow = 1070;
const leastDockWidth = 290;
/** What the editor must leave for the dock to show at all. */
const leastRoom = 100;
const firstShare = 0.28;

export const hasRoomForDock = (windowWidth: number, minEditorWidth: number) =>
  windowWidth > narrowWindow && windowWidth >= minEditorWidth + leastRoom;

/** The dock's bounds in this window, and the stored width within them. */
export function fitDock(storedWidth: number, windowWidth: number, minEditorWidth: number) {
  const max = Math.floor(Math.min(windowWidth - minEditorWidth, windowWidth / 2));
  const min = Math.min(leastDockWidth, max);
  const wanted = storedWidth < 1 ? Math.round(windowWidth * firstShare) : storedWidth;
  return { min, max, width: clamp(wanted, min, max) };
}
