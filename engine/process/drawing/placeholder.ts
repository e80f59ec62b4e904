import { createCanvas, loadImage } from '@napi-rs/canvas';
import type { DecodedPicture } from './decode-picture';

/**
 * A picture with a message below it, for a capture that has nothing to show. It is as large as the last
 * picture was, or as the canvas: what is laid over that still fits when the next one comes.
 */
export async function drawPlaceholder(
  file: string,
  message: string,
  size: { width: number; height: number },
): Promise<DecodedPicture> {
  const image = file ? await loadImage(file).catch(() => null) : null;
  const canvas = createCanvas(size.width, size.height);
  const context = canvas.getContext('2d');
  // All lengths are those of a canvas that holds 1280x720. Small ones have larger letters.
  const whole = Math.min(size.width / 1280, size.height / 720);
  const unit = Math.max(whole, Math.min(0.5, whole * 2));
  const [width, height] = [size.width / unit, size.height / unit];
  context.scale(unit, unit);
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
  return { ...size, pixels: new Uint8Array(canvas.data()), opaque: true };
}
