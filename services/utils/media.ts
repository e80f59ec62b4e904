import { getAddress } from 'services/hosts/addresses';
import { getEnvironment } from 'util/build-mode';

const folder = '/views/media/';

/** Addresses of the pictures, videos and sounds that ship with the studio. */
const shipped = import.meta.glob<string>('/views/media/**', {
  eager: true,
  query: '?url',
  import: 'default',
});

/** The address of a media file such as "images/icons/cpu.png"; what doesn't ship comes from the web. */
export function $i(mediaPath: string): string {
  const address = getEnvironment().TARVO_USE_CDN_MEDIA ? undefined : shipped[folder + mediaPath];
  return address ?? getAddress('productCdn', `/media/${mediaPath}`);
}
