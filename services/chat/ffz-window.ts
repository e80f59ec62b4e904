import { $t } from 'services/i18n';
import type { OneOffWindowOptions } from 'services/windows';

/** The arguments of `createOneOffWindow` for the settings of FrankerFaceZ. */
export const ffzSettingsWindow = (): [OneOffWindowOptions, string] => [
  {
    componentName: 'FFZSettings',
    title: $t('FrankerFaceZ Settings'),
    queryParams: {},
    size: { width: 800, height: 800 },
  },
  'ffz-settings',
];
