import { $t } from 'services/i18n';
import { Utils } from 'services/utils';

/** A picture as a data URL. What it fails with is meant for the user. */
export async function readImage(
  file: Blob,
  maxFileSize = Number.POSITIVE_INFINITY,
): Promise<string> {
  if (!['image/png', 'image/jpeg'].includes(file.type)) {
    throw new Error($t('Only .jpeg and .png is supported'));
  }
  if (file.size > maxFileSize) {
    throw new Error(
      $t('Maximum file size reached ') + Utils.getReadableFileSizeString(maxFileSize),
    );
  }
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}
