import { getAddress } from 'services/hosts/addresses';

/** What an alert shows until the user chooses a picture. */
export const getDefaultImage = () => getAddress('imageUploads', '/image-defaults/1n9bK4w.gif');

/** The maker's service may name that picture by a path that is on none of its hosts. */
export const getImageAddress = <T>(href: T) =>
  href === '/images/gallery/default.gif' ? getDefaultImage() : href;
