import { setImmediate } from 'node:timers/promises';
import { MessageChannel } from 'node:worker_threads';
import { Bitmap } from '../compositor/bitmap';
import type { PixelMemory } from '../compositor/pixel-memory';
import type { DecodedPicture } from '../drawing/decode-picture';

/** What can be copied between two frames without delaying either. */
const bytesAtOnce = 2 * 1024 * 1024;

/** Moves a decoded picture into the compositor's memory, a large one bit by bit. Its pixels are used up. */
export async function toBitmap(memory: PixelMemory, picture: DecodedPicture): Promise<Bitmap> {
  const { width, height, pixels, opaque } = picture;
  const bitmap = Bitmap.create(memory, width, height);
  const rows = Math.ceil(bytesAtOnce / (width * 4));
  for (let top = 0; top < height; top += rows) {
    if (top > 0) await setImmediate();
    const part = bitmap.part(0, top, width, Math.min(rows, height - top));
    part.write(pixels.subarray(top * width * 4));
  }
  bitmap.opaque = opaque;
  free(pixels);
  return bitmap;
}

/** At once: an engine that makes little garbage would keep hundreds of megabytes for minutes. */
function free(pixels: Uint8Array) {
  const { port1, port2 } = new MessageChannel();
  port1.postMessage(null, [pixels.buffer as ArrayBuffer]);
  port1.close();
  port2.close();
}
