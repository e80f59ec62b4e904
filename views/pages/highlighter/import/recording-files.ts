import type { DragEvent } from 'react';
import { SUPPORTED_FILE_TYPES } from 'services/highlighter/constants';
import { $t } from 'services/i18n';
import { chooseFiles, getFilePaths } from 'shell/client/files';
import { hasExtension } from '../clips/file-names';

/** One path, or none when the user cancels. */
export const importStreamFromDevice = () =>
  chooseFiles({
    kind: 'file',
    filters: [{ name: $t('Video Files'), extensions: SUPPORTED_FILE_TYPES }],
  });

/** The last video among the dropped files. Nobody else hears of the drop. */
export async function findDroppedRecording(event: DragEvent) {
  event.preventDefault();
  event.stopPropagation();
  const paths = await getFilePaths(event.dataTransfer.files);
  return paths.findLast(path => hasExtension(path, SUPPORTED_FILE_TYPES));
}
