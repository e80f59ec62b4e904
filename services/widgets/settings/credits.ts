import { InheritMutations } from 'services/core';
import { $t } from 'services/i18n';
import { metadata, type WidgetFields, type WidgetOption } from '../input-metadata';
import { WidgetType } from '../widgets-data';
import { color, font, fontSize, slider } from './fields';
import { WidgetSettingsService } from './widget-settings';

/** Thanks the supporters at the end of a stream. Its data also hold `themes`. */
@InheritMutations()
export class CreditsService extends WidgetSettingsService {
  protected readonly type = WidgetType.Credits;

  /** By the keys of the settings. */
  override getMetadata(themes: WidgetOption[] = []): WidgetFields {
    return {
      credit_title: metadata.text({ title: $t('Credit Title') }),
      credit_subtitle: metadata.text({
        title: $t('Credit Subtitle'),
        tooltip: `${$t('When the credits roll, this will be the format of the subtitle. Available tokens: ')}{total_donated_amount}, {total_cheer_amount}, {top_donor}`,
      }),
      donations: metadata.bool({ title: $t('Show Donations') }),
      donor_change: metadata.text({ title: $t('Donors') }),
      theme: metadata.list({ title: $t('Theme'), options: themes }),
      background_color: color($t('Background Color')),
      font: font(),
      font_size: fontSize(),
      text_color: color($t('Text Color')),
      delay_time: slider($t('Delay Time'), 0, 10, {
        tooltip: $t('Wait time before rerunning the credit reel.'),
      }),
      roll_speed: slider($t('Roll Speed'), 1, 5, { tooltip: $t('Speed of the rolling credits.') }),
      roll_time: slider($t('Roll Time'), 15, 150, {
        interval: 5,
        tooltip: $t('Duration of the rolling credits.'),
      }),
      loop_credits: metadata.bool({ title: $t('Loop the credits') }),
    };
  }

  testRollCredits() {
    return this.post('/roll');
  }
}
