import type { Point } from 'util/item-geometry';
import type { Area } from 'util/rect';
import type { MenuEntry } from './menu';

type Size = Pick<Area, 'width' | 'height'>;

/** Between a menu and the edges of its window. */
export const windowMargin = 4;

/** To the right of what it belongs to, or to the left where it has no room; always in the window. */
export function placeMenu(beside: Omit<Area, 'height'>, menu: Size, window: Size): Point {
  const lastX = window.width - windowMargin - menu.width;
  const lastY = window.height - windowMargin - menu.height;
  const right = beside.x + beside.width;
  return {
    x: Math.max(windowMargin, Math.min(right <= lastX ? right : beside.x - menu.width, lastX)),
    y: Math.max(windowMargin, Math.min(beside.y, lastY)),
  };
}

/** Entries come and go by conditions; a separator stays only between two that are left. */
export function withoutIdleSeparators(entries: MenuEntry[]): MenuEntry[] {
  const isCommand = (entry?: MenuEntry) => entry !== undefined && entry.type !== 'separator';
  return entries.filter(
    (entry, index) =>
      isCommand(entry) || (isCommand(entries[index - 1]) && entries.slice(index).some(isCommand)),
  );
}
