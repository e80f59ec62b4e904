import { Service } from 'services/core';
import { $t } from 'services/i18n';

export interface GalleryFile {
  href: string;
}

/** The user's uploads and the stock files. Its window doesn't exist yet, so nothing can be picked. */
export class MediaGalleryService extends Service {
  async pickFile(_props?: { filter: 'image' | 'audio' }): Promise<GalleryFile> {
    throw new Error($t('The media gallery is not available.'));
  }
}
