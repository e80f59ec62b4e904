import type { PointerEvent } from 'react';
import { placeWindow, type WindowRect } from 'shell/client/window';

export type Edge = 'n' | 'e' | 's' | 'w' | 'ne' | 'nw' | 'se' | 'sw';

const minimumSize = { width: 400, height: 300 };

/** Where a window lies after an edge was dragged; the opposite edge stays. */
export function resizeAtEdge(start: WindowRect, edge: Edge, dx: number, dy: number): WindowRect {
  const { x, y, width, height } = start;
  const grownWidth = edge.includes('e') ? width + dx : edge.includes('w') ? width - dx : width;
  const grownHeight = edge.includes('s') ? height + dy : edge.includes('n') ? height - dy : height;
  const size = {
    width: Math.max(grownWidth, minimumSize.width),
    height: Math.max(grownHeight, minimumSize.height),
  };
  return {
    ...size,
    x: edge.includes('w') ? x + width - size.width : x,
    y: edge.includes('n') ? y + height - size.height : y,
  };
}

/** Follows a drag that begins with this event and places the window, once a frame. */
function followDrag(
  event: PointerEvent,
  getBounds: (start: WindowRect, dx: number, dy: number) => Partial<WindowRect>,
) {
  if (event.button !== 0) return;
  const target = event.currentTarget as HTMLElement;
  const start = {
    x: window.screenX,
    y: window.screenY,
    width: window.outerWidth,
    height: window.outerHeight,
  };
  const { screenX, screenY } = event;
  let frame = 0;
  const onMove = (move: globalThis.PointerEvent) => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() =>
      placeWindow(getBounds(start, move.screenX - screenX, move.screenY - screenY)),
    );
  };
  const onEnd = () => {
    target.removeEventListener('pointermove', onMove);
    target.removeEventListener('lostpointercapture', onEnd);
  };
  target.setPointerCapture(event.pointerId);
  target.addEventListener('pointermove', onMove);
  target.addEventListener('lostpointercapture', onEnd);
}

export const dragWindow = (event: PointerEvent) =>
  followDrag(event, (start, dx, dy) => ({ x: start.x + dx, y: start.y + dy }));

export const dragEdge = (edge: Edge) => (event: PointerEvent) =>
  followDrag(event, (start, dx, dy) => resizeAtEdge(start, edge, dx, dy));
