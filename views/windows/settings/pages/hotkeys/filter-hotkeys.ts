import Fuse from 'fuse.js';
import type { DescribedHotkey } from 'services/hotkeys/records';
import type { CanvasDisplay } from 'services/video/canvas-display';

/** Those that match by their description or the name of their scene or source, the best first. */
export function searchHotkeys(hotkeys: DescribedHotkey[], text: string, categoryName?: string) {
  if (!text) return hotkeys;
  const entries = hotkeys.map(({ description }) => ({ description, categoryName }));
  const keys = ['description', 'categoryName'];
  const index = new Fuse(entries, { keys, threshold: 0.4, ignoreLocation: true });
  return index.search(text).map(({ refIndex }) => hotkeys[refIndex]);
}

/** The hotkeys of a scene's items on one canvas, and those that belong to no canvas. */
export const onDisplay = (hotkeys: DescribedHotkey[], shown: CanvasDisplay) =>
  hotkeys.filter(({ display = shown }) => display === shown);
