import type { PointerEvent } from 'react';
import { orderWindow, placeWindow } from 'shell/client/window';
import type { Area } from 'util/rect';
import { isMaximized } from './maximized';

export type Edge = 'n' | 'e' | 's' | 'w' | 'ne' | 'nw' | 'se' | 'sw';

/** A click is no drag. */
const dragDistance = 4;
/** The window manager may refuse, or be slow. */
const longestRestoring = 300;

/** Where a window lies after an edge was dragged; the opposite edge stays. */
function moveEdge({ x, y, width, height }: Area, edge: Edge, dx: number, dy: number) {
  return {
    x: edge.includes('w') ? x + dx : x,
    y: edge.includes('n') ? y + dy : y,
    width: edge.includes('e') ? width + dx : edge.includes('w') ? width - dx : width,
    height: edge.includes('s') ? height + dy : edge.includes('n') ? height - dy : height,
  };
}

type Pointer = Pick<globalThis.PointerEvent, 'screenX' | 'screenY'>;

/** Follows a drag that begins with this event, once a frame. */
function followDrag(event: PointerEvent, follow: (pointer: Pointer) => void) {
  if (event.button !== 0) return;
  const target = event.currentTarget as HTMLElement;
  let frame = 0;
  const onMove = (pointer: globalThis.PointerEvent) => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => follow(pointer));
  };
  const onEnd = () => {
    target.removeEventListener('pointermove', onMove);
    target.removeEventListener('lostpointercapture', onEnd);
  };
  target.setPointerCapture(event.pointerId);
  target.addEventListener('pointermove', onMove);
  target.addEventListener('lostpointercapture', onEnd);
}

/** The window hangs from the pointer where it was taken. A maximized one gets its own size back first. */
export function dragWindow(event: PointerEvent) {
  const { screenX, screenY, clientY } = event;
  const gripX = event.clientX / window.innerWidth;
  let pointer: Pointer = event;
  let isRestoring = false;
  const place = () =>
    placeWindow({
      x: Math.round(pointer.screenX - gripX * window.outerWidth),
      y: pointer.screenY - clientY,
    });
  followDrag(event, latest => {
    pointer = latest;
    if (!isMaximized()) return place();
    const distance = Math.hypot(pointer.screenX - screenX, pointer.screenY - screenY);
    if (isRestoring || distance < dragDistance) return;
    isRestoring = true;
    orderWindow('restore');
    window.addEventListener('resize', place, {
      once: true,
      signal: AbortSignal.timeout(longestRestoring),
    });
  });
}

export function dragEdge(edge: Edge) {
  return (event: PointerEvent) => {
    const { screenX, screenY } = event;
    const start = {
      x: window.screenX,
      y: window.screenY,
      width: window.outerWidth,
      height: window.outerHeight,
    };
    followDrag(event, pointer =>
      placeWindow(moveEdge(start, edge, pointer.screenX - screenX, pointer.screenY - screenY)),
    );
  };
}
