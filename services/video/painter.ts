import type { PaintOrder } from './paint-pictures';

/** Width and height in four bytes each, then the time. */
const headerBytes = 16;

let context: OffscreenCanvasRenderingContext2D;
let socket: WebSocket | null = null;
let greeting = '';

/**
 * The thread that paints one display: its pictures go on while the page is busy or waits for the worker.
 * It answers the page with null when the engine is gone.
 */
self.onmessage = ({ data }: MessageEvent<PaintOrder>) => {
  const { canvas, address, display, scaleFactor } = data;
  greeting = JSON.stringify({ display, scaleFactor });
  if (canvas) context = canvas.getContext('2d', { alpha: false })!;
  if (address) connect(address);
  else if (socket?.readyState === WebSocket.OPEN) socket.send(greeting);
};

function connect({ port, secret }: NonNullable<PaintOrder['address']>) {
  const opened = new WebSocket(`ws://127.0.0.1:${port}`, secret);
  opened.binaryType = 'arraybuffer';
  opened.onopen = () => opened.send(greeting);
  opened.onclose = () => self.postMessage(null);
  opened.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => {
    paint(data);
    opened.send('{}'); // makes room for the next picture
  };
  socket = opened;
}

function paint(frame: ArrayBuffer) {
  const [width, height] = new Uint32Array(frame, 0, 2);
  if (width === 0 || height === 0) return;
  const { canvas } = context;
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
  const pixels = new Uint8ClampedArray(frame, headerBytes);
  context.putImageData(new ImageData(pixels, width, height), 0, 0);
}
