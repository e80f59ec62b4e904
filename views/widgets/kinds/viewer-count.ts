import { $t } from 'services/i18n';
import { metadata } from 'views/shared/inputs';
import { WidgetModule } from '../window/widget-module';
import { checkboxGroup, type Fields } from './DescribedSettings';

export class ViewerCountModule extends WidgetModule {
  readonly meta: Fields = {
    streams: checkboxGroup($t('Enabled Streams'), {
      twitch: $t('Twitch Viewers'),
      youtube: $t('YouTube Viewers'),
      facebook: $t('Facebook Viewers'),
      trovo: $t('Trovo Viewers'),
    }),
    font: metadata.fontFamily({ label: $t('Font') }),
    font_color: metadata.color({ label: $t('Font Color') }),
    font_size: metadata.fontSize({ label: $t('Font Size'), debounce: 500 }),
  };
}
