import { $t } from 'services/i18n';
import { promptAsync } from 'views/shared/modals';

/** Never settled when the user closes the question. */
export const askForName = (proposal: string) =>
  promptAsync({ title: $t('Enter a Scene Collection Name'), closable: true }, proposal);
