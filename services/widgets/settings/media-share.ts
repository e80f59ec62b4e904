import { InheritMutations } from 'services/core';
import { $t } from 'services/i18n';
import { isRecord } from 'util/records';
import { metadata, type WidgetFields } from '../input-metadata';
import { WidgetType } from '../widgets-data';
import { slider } from './fields';
import { convertKeys, toMilliseconds, toNearestSecond } from './units';
import { type WidgetData, type WidgetSettings, WidgetSettingsService } from './widget-settings';

export interface MediaBan {
  media: string;
  media_title: string;
  action_by: string;
}

/** Plays the videos that viewers send with a tip. Its data also hold `banned_media`. */
@InheritMutations()
export class MediaShareService extends WidgetSettingsService {
  protected readonly type = WidgetType.MediaShare;

  override getMetadata(): WidgetFields {
    return {
      pricePerSecond: {
        title: $t('Price Per Second'),
        tooltip: $t(
          'In order to control length, you can decide how much it costs per second to share media. Setting this to 0.30 would mean that for $10, media would play for 30 seconds. The default value is 0.10.',
        ),
      },
      minAmount: {
        title: $t('Min. Amount to Share'),
        tooltip: $t(
          'The minimum amount a donor must donate in order to share media. The default value is $5.00 USD',
        ),
      },
      maxDuration: {
        title: $t('Max Duration'),
        tooltip: $t(
          'The maximum duration in seconds that media can be played, regardless of amount donated. The default value is 60 seconds.',
        ),
        isInteger: true,
      },
      buffer: slider($t('Buffer Time'), 0, 30, {
        interval: 1,
        tooltip: $t('The time between videos the next video has to buffer.'),
      }),
      security: metadata.spamSecurity({
        title: $t('Spam Security'),
        tooltip: [
          $t('This slider helps you filter shared media before it can be submitted.'),
          $t('Off: No security'),
          $t('Low: 65%+ rating, 5k+ views'),
          $t('Medium: 75%+ rating, 40k+ views'),
          $t('High: 80%+ rating, 300k+ views'),
          $t('Very High: 85%+ rating, 900k+ views'),
        ].join('\n'),
      }),
    };
  }

  override patchAfterFetch(data: WidgetData) {
    const { advanced_settings: sent } = data.settings;
    if (!isRecord(sent)) return data;
    const advanced = convertKeys(sent, ['buffer_time'], toNearestSecond);
    return { ...data, settings: { ...data.settings, ...advanced, advanced_settings: advanced } };
  }

  override patchBeforeSend({ advanced_settings: _, ...settings }: WidgetSettings) {
    return { settings: convertKeys(settings, ['buffer_time'], toMilliseconds) };
  }

  async unbanMedia(media: string) {
    await this.post('/unban', { media });
    await this.refreshData();
  }
}
