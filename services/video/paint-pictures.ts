import type { PreviewAddress } from 'obs-api';
import { isSeen, watchWindow } from 'shell/client/window';

/** To the thread that paints. */
export interface PaintOrder {
  canvas?: OffscreenCanvas;
  /** Where the engine sends the pictures. */
  address?: PreviewAddress;
  /** Empty while no pictures are wanted. */
  display: string;
  /** Device pixels for each pixel of the page: the engine draws the handles by it. */
  scaleFactor: number;
}

/** Until an engine that has ended is there again. */
const reconnectDelay = 500;

/**
 * Paints a display's pictures on a canvas, in a thread of their own, until it is stopped. A window that
 * is minimized or hidden gets none.
 */
export function paintPictures(
  canvas: HTMLCanvasElement,
  display: string,
  getAddress: () => Promise<PreviewAddress | null>,
) {
  const thread = new Worker(new URL('./painter.ts', import.meta.url), { type: 'module' });
  let scaleFactor = devicePixelRatio;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isStopped = false;
  let wanted = display;

  const send = (order: Partial<PaintOrder>, transfer: Transferable[] = []) =>
    thread.postMessage({ display: wanted, scaleFactor, ...order } satisfies PaintOrder, transfer);
  const connect = async () => {
    const address = await getAddress().catch(() => null); // the worker may be ending
    if (isStopped) return;
    if (address) send({ address });
    else reconnect();
  };
  const reconnect = () => {
    timer = setTimeout(connect, reconnectDelay);
  };

  const offscreen = canvas.transferControlToOffscreen();
  send({ canvas: offscreen }, [offscreen]);
  thread.onmessage = reconnect;
  void connect();
  const stopWatching = watchWindow(state => {
    const next = isSeen(state) ? display : '';
    if (next === wanted) return;
    wanted = next;
    send({});
  });
  return {
    setScaleFactor(factor: number) {
      if (factor === scaleFactor) return;
      scaleFactor = factor;
      send({});
    },
    stop() {
      isStopped = true;
      clearTimeout(timer);
      stopWatching();
      thread.terminate();
    },
  };
}
