import { $t } from 'services/i18n';
import { readClipboardText } from 'shell/client/clipboard';
import { IconButton } from 'views/shared/IconButton';

export const PasteButton = ({ onPaste }: { onPaste(text: string): void }) => (
  <IconButton
    icon="fas fa-paste"
    title={$t('Paste')}
    onClick={async () => onPaste(await readClipboardText())}
  />
);
