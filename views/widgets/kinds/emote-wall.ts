import { $t } from 'services/i18n';
import { metadata } from 'views/shared/inputs';
import { WidgetModule } from '../window/widget-module';
import type { Fields } from './DescribedSettings';

export class EmoteWallModule extends WidgetModule {
  get isComboRequired() {
    return !!this.settings.combo_required;
  }

  get meta(): Fields {
    const displayed = this.isComboRequired;
    const upToMinute = { min: 1000, max: 60_000 };
    return {
      enabled: metadata.switch({ label: $t('Enabled') }),
      emote_animation_duration: metadata.seconds({ label: $t('Duration'), ...upToMinute }),
      emote_scale: metadata.slider({ label: $t('Emote Scale'), min: 1, max: 10 }),
      combo_required: metadata.switch({
        label: $t('Combo Required'),
        children: {
          combo_count: metadata.slider({ label: $t('Combo Count'), min: 2, max: 100, displayed }),
          combo_timeframe: metadata.seconds({
            label: $t('Combo Timeframe'),
            ...upToMinute,
            displayed,
          }),
        },
      }),
      ignore_duplicates: metadata.switch({ label: $t('Ignore Duplicates') }),
    };
  }
}
