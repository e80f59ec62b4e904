import { InheritMutations } from 'services/core';
import { $t } from 'services/i18n';
import type { WidgetFields } from '../input-metadata';
import { WidgetType } from '../widgets-data';
import { slider, toggle } from './fields';
import { convertKeys, toMilliseconds, toSeconds } from './units';
import { type WidgetData, type WidgetSettings, WidgetSettingsService } from './widget-settings';

const times = ['combo_timeframe', 'emote_animation_duration'];

/** The chat's emotes fly over the picture. */
@InheritMutations()
export class EmoteWallService extends WidgetSettingsService {
  protected readonly type = WidgetType.EmoteWall;

  override getMetadata(): WidgetFields {
    return {
      enabled: toggle($t('Enabled')),
      duration: slider($t('Duration'), 1, 60),
      scale: slider($t('Emote Scale'), 1, 10),
      comboRequired: toggle($t('Combo Required')),
      comboCount: slider($t('Combo Count'), 2, 100),
      comboTimeframe: slider($t('Combo Timeframe'), 1, 60),
      ignoreDuplicates: toggle($t('Ignore Duplicates')),
    };
  }

  override patchAfterFetch(data: WidgetData) {
    return { ...data, settings: convertKeys(data.settings, times, toSeconds) };
  }

  override patchBeforeSend(settings: WidgetSettings) {
    return convertKeys(settings, times, toMilliseconds);
  }
}
