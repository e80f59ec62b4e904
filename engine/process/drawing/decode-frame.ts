import { decode } from 'fast-png';
import { type DecodedPicture, decodePicture, isOpaque } from './decode-picture';

/**
 * Reads the browser's picture of a page. Against the rules of the format its colours are already
 * multiplied by their alpha: a decoder that does it again would darken soft edges.
 */
export async function decodeFrame(png: Uint8Array): Promise<DecodedPicture> {
  const { width, height, data, channels, depth } = decode(png, { checkCrc: false });
  // Without transparency there is nothing to get wrong.
  if (channels !== 4 || depth !== 8) return await decodePicture(png);
  const pixels = data as Uint8Array;
  return { width, height, pixels, opaque: isOpaque(pixels) };
}
