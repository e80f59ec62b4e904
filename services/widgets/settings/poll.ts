import { InheritMutations } from 'services/core';
import { $t } from 'services/i18n';
import { metadata, optionsOf, type WidgetFields } from '../input-metadata';
import { WidgetType } from '../widgets-data';
import { color, font, fontWeight, slider, textSize } from './fields';
import { WidgetSettingsService } from './widget-settings';

/** What the viewers have voted for. */
@InheritMutations()
export class PollService extends WidgetSettingsService {
  protected readonly type = WidgetType.Poll;

  override getMetadata(): WidgetFields {
    return {
      pollType: metadata.list({
        title: $t('Poll Type'),
        options: optionsOf({ parlio: 'Parlio', twitch: 'Twitch' }),
      }),
      showOnClosed: metadata.bool({
        title: $t('Show Closed Poll'),
        tooltip: $t('Show/hide poll widget on closed poll'),
      }),
      backgroundPrimary: color($t('Primary Background Color')),
      backgroundSecondary: color($t('Secondary Background Color')),
      fadeTime: slider($t('Fade Time'), 0, 60, {
        tooltip: $t('Hide wigdet after X seconds of event'),
      }),
      font: font(),
      fontPrimary: color($t('Header Text Color')),
      fontSecondary: color($t('Option Text Color')),
      titleSize: textSize($t('Title Font Size')),
      optionSize: textSize($t('Option Font Size')),
      titleWeight: fontWeight($t('Title Font Weight')),
      optionWeight: fontWeight($t('Option Font Weight')),
      thinBar: metadata.bool({ title: $t('Thin Bar'), tooltip: $t('Display thin/thick Bar') }),
      barBackground: color($t('Bar Background Color')),
      barColor: color($t('Bar Color')),
    };
  }
}
