import { InheritMutations } from 'services/core';
import { $t } from 'services/i18n';
import { metadata, type WidgetFields } from '../input-metadata';
import { WidgetType } from '../widgets-data';
import { color, font, slider } from './fields';
import { WidgetSettingsService } from './widget-settings';

/** The latest tips in a running line. */
@InheritMutations()
export class DonationTickerService extends WidgetSettingsService {
  protected readonly type = WidgetType.DonationTicker;

  /** By the keys of the settings. */
  override getMetadata(): WidgetFields {
    return {
      message_format: metadata.text({ title: $t('Message Format') }),
      max_donations: metadata.number({ title: $t('Max Donations'), min: 0, max: 1000 }),
      scroll_speed: slider($t('Text Scroll Speed'), 0, 10),
      font: font(),
      font_color: color($t('Text Color')),
      font_color2: color($t('Name Text Color')),
      font_color3: color($t('Amount Text Color')),
    };
  }
}
