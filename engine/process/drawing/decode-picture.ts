import { createCanvas, type Image, loadImage } from '@napi-rs/canvas';
import { askProgram, ProgramError } from 'util/ask-program';
import { refuseDisguisedPlaylist } from 'util/playlists';
import { mostPixelsASide } from '../compositor/bitmap';
import { readPictureFile } from '../ordinary-file';

export interface DecodedPicture {
  width: number;
  height: number;
  /** Premultiplied RGBA. */
  pixels: Uint8Array;
  opaque: boolean;
}

/** Reads a picture file of any kind that the canvas library or ffmpeg knows, or what one would hold. */
export async function decodePicture(source: string | Uint8Array): Promise<DecodedPicture> {
  const image = await (typeof source === 'string' ? loadFile(source) : loadImage(source));
  const { width, height } = image;
  if (!(width > 0 && height > 0 && Math.max(width, height) <= mostPixelsASide)) {
    throw new Error(`Its size of ${width}x${height} pixels is not possible`);
  }
  const canvas = createCanvas(width, height);
  canvas.getContext('2d').drawImage(image, 0, 0);
  const pixels = new Uint8Array(canvas.data());
  return { width, height, pixels, opaque: isOpaque(pixels) };
}

async function loadFile(file: string): Promise<Image> {
  const bytes = await readPictureFile(file);
  try {
    return await loadImage(bytes);
  } catch {
    await refuseDisguisedPlaylist(file);
    return await loadImage(await convert(file));
  }
}

/** To a picture that the canvas library reads: it knows no TGA, for example. */
async function convert(file: string): Promise<Buffer> {
  // Else ffmpeg takes the name for that of a whole series.
  const single = file.includes('%') ? ['-f', 'image2', '-pattern_type', 'none'] : [];
  try {
    const command = [
      ...['-v', 'error', ...single, '-i', `file:${file}`],
      ...['-frames:v', '1', '-c:v', 'png', '-f', 'image2pipe', '-'],
    ];
    return await askProgram('ffmpeg', command, {
      patienceMs: 20_000,
      mostBytes: 512 * 1024 * 1024,
    });
  } catch (error) {
    const reason = error instanceof ProgramError && error.stderr.trim().split('\n')[0];
    throw reason ? new Error(reason) : error;
  }
}

export function isOpaque(pixels: Uint8Array): boolean {
  for (let at = 3; at < pixels.length; at += 4) if (pixels[at] !== 255) return false;
  return true;
}
