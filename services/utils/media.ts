import { getAddress } from 'services/hosts/addresses';
import { getEnvironment } from 'util/build-mode';

const folder = '/views/media/';

/** Addresses of the pictures, videos and sounds that ship with the studio. */
const shipped = import.meta.glob<string>('/views/media/**', {
  eager: true,
  query: '?url&no-inline',
  import: 'default',
});

/** Our pictures are drawings, whichever format is asked for; a source's demo suits day and night. */
const toDrawing = (mediaPath: string) =>
  mediaPath.replace(/\.(png|gif)$/, '.svg').replace(/^(source-demos\/)(day|night)\//, '$1');

export const findShippedMedia = (mediaPath: string): string | undefined =>
  shipped[folder + mediaPath] ?? shipped[folder + toDrawing(mediaPath)];

/** The address of a media file such as "sound/ding.wav"; what doesn't ship comes from the web. */
export function $i(mediaPath: string): string {
  const address = getEnvironment().TARVO_USE_CDN_MEDIA ? undefined : findShippedMedia(mediaPath);
  return address ?? getAddress('productCdn', `/media/${mediaPath}`);
}
