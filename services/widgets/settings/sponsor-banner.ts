import { InheritMutations } from 'services/core';
import { $t } from 'services/i18n';
import { metadata, optionsOf, type WidgetFields } from '../input-metadata';
import { WidgetType } from '../widgets-data';
import { color, slider } from './fields';
import { WidgetSettingsService } from './widget-settings';

/** Pictures that take turns, in one or two sets. */
@InheritMutations()
export class SponsorBannerService extends WidgetSettingsService {
  protected readonly type = WidgetType.SponsorBanner;

  /** By the keys of the settings. Durations are seconds. */
  override getMetadata(): WidgetFields {
    return {
      placement_options: metadata.list({
        title: $t('Placement'),
        options: optionsOf({ single: $t('Single'), double: $t('Double') }),
      }),
      hide_duration: metadata.number({
        title: $t('Widget Hide Duration'),
        tooltip: $t('Set to zero to show the widget permanently.'),
        min: 0,
        isInteger: true,
      }),
      show_duration: metadata.number({
        title: $t('Widget Show Duration'),
        tooltip: $t('The amount of time the widget will appear.'),
        min: 1,
        isInteger: true,
      }),
      banner_width: slider($t('Banner Width'), 5, 720, { interval: 5 }),
      banner_height: slider($t('Banner Height'), 5, 720, { interval: 5 }),
      show_animation: metadata.animation({
        title: $t('Image Animation'),
        tooltip: $t('These are the animations that are used to show your banner.'),
        filter: 'in',
      }),
      background_transparent: metadata.bool({ title: $t('Transparent') }),
      background_color: color($t('Background Color')),
    };
  }
}
