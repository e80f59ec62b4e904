import { readPictureFile } from '../ordinary-file';
import { mediaInput } from './media-input';
import type { MediaStreams } from './media-streams';
import type { MovieOptions } from './movie-command';

/** Stands before each picture of an animated GIF. */
const pictureStart = Buffer.from('21f904', 'hex');

/** How to play a picture file that moves, over and over; null for any other file. */
export async function readAnimation(
  file: string,
  media: MediaStreams,
): Promise<MovieOptions | null> {
  if (!/\.gif$/i.test(file)) return null;
  const bytes = await readPictureFile(file);
  if (bytes.indexOf(pictureStart) === bytes.lastIndexOf(pictureStart)) return null;
  const input = mediaInput({ file })!;
  const info = await media.probe(input);
  if (!info.video) return null;
  return { input, info, loops: true, speed: 1, from: 0, deinterlace: null };
}
