import type { DescribedHotkey } from 'services/hotkeys/records';
import type { CanvasDisplay } from 'services/video/canvas-display';
import { findSimilar } from 'views/shared/find-similar';

/** Those that match by their description or the name of their scene or source, the best first. */
export function searchHotkeys(hotkeys: DescribedHotkey[], text: string, categoryName?: string) {
  if (!text) return hotkeys;
  const entries = hotkeys.map(hotkey => ({ hotkey, categoryName }));
  const found = findSimilar(entries, text, ['hotkey.description', 'categoryName'], 0.4);
  return found.map(({ hotkey }) => hotkey);
}

/** The hotkeys of a scene's items on one canvas, and those that belong to no canvas. */
export const onDisplay = (hotkeys: DescribedHotkey[], shown: CanvasDisplay) =>
  hotkeys.filter(({ display = shown }) => display === shown);
