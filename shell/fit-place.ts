import { clamp } from 'util/clamp';
import { overlap } from 'util/rect';
import { displayOf } from './client/desktop';
import type { Bounds, ScreenDisplay } from './types';

export const isOnDisplay = (bounds: Bounds, displays: readonly ScreenDisplay[]) =>
  displays.some(display => overlap(display.bounds, bounds) > 0);

/**
 * Where a window goes that the program places: whole into the work area of the display that would
 * hold most of it. One without a place, or with one that no display shows, goes to the middle of `home`.
 */
export function fitPlace(
  { x, y, width = 800, height = 600 }: Partial<Bounds>,
  displays: readonly ScreenDisplay[],
  home: ScreenDisplay,
): Bounds {
  const wanted = x === undefined || y === undefined ? null : { x, y, width, height };
  const isShown = wanted && isOnDisplay(wanted, displays);
  const area = (isShown ? displayOf(wanted, displays) : home)!.workArea;
  const size = { width: Math.min(width, area.width), height: Math.min(height, area.height) };
  const room = { x: area.width - size.width, y: area.height - size.height };
  const place = isShown
    ? wanted
    : { x: area.x + Math.round(room.x / 2), y: area.y + Math.round(room.y / 2) };
  return {
    x: clamp(place.x, area.x, area.x + room.x),
    y: clamp(place.y, area.y, area.y + room.y),
    ...size,
  };
}
