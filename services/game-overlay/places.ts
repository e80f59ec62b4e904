import type { ScreenDisplay } from 'shell/client/desktop';
import { clamp } from 'util/clamp';
import type { Point } from 'util/item-geometry';
import { overlap } from 'util/rect';

export const windowSizes = {
  recentEvents: { width: 600, height: 300 },
  chat: { width: 300, height: 600 },
};

export type OverlayWindowName = keyof typeof windowSizes;

export const windowNames = Object.keys(windowSizes) as OverlayWindowName[];

/** The events lie left of the chat. Both are moved together until they are on the display. */
export function defaultPosition(
  name: OverlayWindowName,
  display: Pick<ScreenDisplay, 'bounds' | 'workArea'>,
): Point {
  const { bounds, workArea } = display;
  const { chat, recentEvents } = windowSizes;
  const middle = Math.round(workArea.height / 2);
  const within = (wanted: number, start: number, room: number) =>
    clamp(wanted, start, start + Math.max(0, room));
  const left = within(
    bounds.x + middle + 200 - recentEvents.width,
    workArea.x,
    workArea.width - recentEvents.width - chat.width,
  );
  return {
    x: name === 'chat' ? left + recentEvents.width : left,
    y: within(bounds.y + middle - 300, workArea.y, workArea.height - chat.height),
  };
}

export const isOnDisplay = (point: Point, displays: readonly ScreenDisplay[]) =>
  displays.some(({ bounds }) => overlap(bounds, { ...point, width: 1, height: 1 }) > 0);
