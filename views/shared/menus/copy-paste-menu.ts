import { $t } from 'services/i18n';
import { readClipboardText } from 'shell/client/clipboard';
import { Menu } from './menu';

/** What a right click offers where no view has a menu of its own. Both act on what has the focus. */
export function popUpCopyPasteMenu() {
  const focused = document.activeElement;
  const isSecret = focused?.matches('input[type=password]');
  const menu = new Menu();
  menu.append({
    label: $t('Copy'),
    accelerator: 'CommandOrControl+C',
    enabled: String(getSelection()) !== '' && !isSecret,
    click: () => document.execCommand('copy'),
  });
  menu.append({
    label: $t('Paste'),
    accelerator: 'CommandOrControl+V',
    enabled: focused?.matches(':read-write') ?? false,
    // As if it was typed: the field reports it, and can undo it.
    click: async () => document.execCommand('insertText', false, await readClipboardText()),
  });
  menu.popup();
}
