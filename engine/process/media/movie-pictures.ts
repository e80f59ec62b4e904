import type { Bitmap } from '../compositor/bitmap';
import type { Compositor } from '../compositor/compositor';
import { planarLength } from '../compositor/planar-length';
import type { VideoTrack } from './probe';

/** In bytes, as the command puts it out. */
export const pictureLength = ({ width, height, hasAlpha }: VideoTrack) =>
  hasAlpha ? width * height * 4 : planarLength(width, height);

/** Takes a picture from where the command has put it. */
export function drawPicture(
  compositor: Compositor,
  { hasAlpha }: VideoTrack,
  address: number,
  bitmap: Bitmap,
) {
  if (hasAlpha) compositor.premultiply(address, bitmap);
  else compositor.unfold(address, bitmap);
}
