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
  if (canvas) {
    context = canvas.getContext('2d', { alpha: false })!;
    // Empty, after the browser's GPU process has ended. Of a still scene no other picture would come.
    canvas.addEventListener('contextrestored', greet);
  }
  if (address) connect(address);
  else greet();
};

/** The engine answers with the picture of that moment. */
function greet() {
  if (socket?.readyState === WebSocket.OPEN) socket.send(greeting);
}

/** The engine answers the socket with the path of the pictures. */
function connect({ port, secret }: NonNullable<PaintOrder['address']>) {
  const opened = new WebSocket(`ws://127.0.0.1:${port}`, secret);
  opened.onopen = () => opened.send(greeting);
  opened.onclose = () => self.postMessage(null);
  opened.onmessage = ({ data: path }: MessageEvent<string>) =>
    paint(`http://127.0.0.1:${port}${path}`, () => opened.send('{}')).catch(() => opened.close());
  socket = opened;
}

/** Paints what comes from there until it ends. */
async function paint(address: string, makeRoomForNext: () => void) {
  const { body } = await fetch(address);
  const reader = body!.getReader({ mode: 'byob' });
  let header = new Uint8Array(headerBytes);
  // All pictures go through the same memory: new memory for each would cost more than the rest.
  let pixels = new Uint8Array(0);
  for (;;) {
    header = await fill(reader, header);
    const [width, height] = new Uint32Array(header.buffer, 0, 2);
    const length = width * height * 4;
    if (pixels.length !== length) pixels = new Uint8Array(length);
    if (length === 0) continue;
    pixels = await fill(reader, pixels);
    makeRoomForNext();
    const { canvas } = context;
    if (canvas.width !== width || canvas.height !== height) {
      Object.assign(canvas, { width, height });
    }
    const picture = new ImageData(new Uint8ClampedArray(pixels.buffer), width, height);
    context.putImageData(picture, 0, 0);
  }
}

/** Reads as much as fits. The memory comes back under another name. */
async function fill(reader: ReadableStreamBYOBReader, bytes: Uint8Array<ArrayBuffer>) {
  let { buffer } = bytes;
  for (let at = 0; at < buffer.byteLength; ) {
    const { value, done } = await reader.read(new Uint8Array(buffer, at));
    if (done) throw new Error('The engine is gone');
    buffer = value.buffer;
    at += value.byteLength;
  }
  return new Uint8Array(buffer);
}
