import { $t } from 'services/i18n';
import { confirmAsync } from 'views/shared/modals';

/** An event whose settings could not be read is no longer chosen. */
export async function offerEventAgain(choose: () => void) {
  const isWanted = await confirmAsync({
    title: $t('The settings of this event could not be loaded'),
    content: $t('So it is no longer chosen: your stream would begin as a new one.'),
    okText: $t('Try Again'),
  });
  if (isWanted) choose();
}
