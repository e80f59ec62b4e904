import { createCanvas, loadImage } from '@napi-rs/canvas';
import type { DecodedPicture } from './decode-picture';

const width = 1280;
const height = 720;

/** A picture with a message below it, for a capture that has nothing to show. */
export async function drawPlaceholder(file: string, message: string): Promise<DecodedPicture> {
  const image = file ? await loadImage(file).catch(() => null) : null;
  const canvas = createCanvas(width, height);
  const context = canvas.getContext('2d');
  context.fillStyle = '#17242d';
  context.fillRect(0, 0, width, height);
  if (image) {
    const space = message ? height - 120 : height;
    const scale = Math.min(width / image.width, space / image.height);
    const [wide, high] = [image.width * scale, image.height * scale];
    context.drawImage(image, (width - wide) / 2, (space - high) / 2, wide, high);
  }
  context.font = '36px sans-serif';
  context.textAlign = 'center';
  context.fillStyle = '#ffffff';
  context.fillText(message, width / 2, image ? height - 50 : height / 2, width - 80);
  return { width, height, pixels: new Uint8Array(canvas.data()), opaque: true };
}
