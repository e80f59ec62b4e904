import type { DragEvent as ReactDragEvent } from 'react';
import { $t } from 'services/i18n';
import { showMessageBox } from 'services/message-boxes';
import { getStartRecord } from 'shell/client/ipc';
import { isWaylandSession } from 'util/desktop/wayland';

/**
 * Nothing of what is dragged out of a Wayland program reaches the studio but the drop itself. True if
 * this is one: the user is then told of the button that does the same, or of a click there. On X such a
 * drop brings no files, but the tab of a browser or the like.
 */
export function refuseEmptyDrop({ dataTransfer }: DragEvent | ReactDragEvent, button?: string) {
  if (!isWaylandSession(getStartRecord().env) || dataTransfer?.types.length !== 0) return false;
  const message = button
    ? $t('Files from that program can\'t be dropped here. Choose them with "%{button}".', {
        button,
      })
    : $t("Files from that program can't be dropped here. Click to choose them.");
  void showMessageBox({ type: 'info', message });
  return true;
}
