import { $t } from 'services/i18n';
import { writeClipboardText } from 'shell/client/clipboard';
import type { MessageBoxesService } from '.';

/** For an address or a path that no program of the system has opened. It isn't shown: it may hold a token. */
export async function offerToCopy(boxes: MessageBoxesService, target: string) {
  const isPath = target.startsWith('/');
  const answer = await boxes.show({
    type: 'error',
    message: isPath
      ? $t('The folder could not be opened on this computer.')
      : $t('No browser could be opened. You can copy the address, and open it yourself.'),
    buttons: [$t('Close'), isPath ? $t('Copy Path') : $t('Copy Address')],
    cancelId: 0,
  });
  if (answer === 1) await writeClipboardText(target);
}
