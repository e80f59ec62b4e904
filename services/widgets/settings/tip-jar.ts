/*
 * Ties the shared loading, saving and socket handling of the base service to the tip jar, and
 * lists the inputs of its settings screen. Neither patch hook is overridden, so values keep the
 * server's names and units both ways.
 */
import { InheritMutations } from 'services/core';
import { $t } from 'services/i18n';
import { metadata, type WidgetFields } from '../input-metadata';
import { WidgetType } from '../widgets-data';
import { font, fontSize } from './fields';
import { WidgetSettingsService } from './widget-settings';

/** A jar that events fall into. Its data also hold `jars`. */
@InheritMutations()
export class TipJarService extends WidgetSettingsService {
  /**
   * By this the base class finds the addresses, the socket event and the static config.
   */
  protected readonly type = WidgetType.TipJar;

  /** By the keys of the settings. */
  override getMetadata(): WidgetFields {
    // Both minimums start at 1, and only the one for bits is marked as whole.
    return {
      background_color: metadata.color({
        title: $t('Background Color'),
        description: $t(
          'Note: This background color is for preview purposes only. It will not be shown in your stream.',
        ),
      }),
      show_text: metadata.bool({ title: $t('Show Text') }),
      font: font(),
      text_color: metadata.color({
        title: $t('Text Color'),
        tooltip: $t('A hex code for the base text color.'),
      }),
      font_size: fontSize(),
      minimum_tips: metadata.number({ title: $t('Minimum Tips'), min: 1 }),
      minimum_bits: metadata.number({ title: $t('Minimum Bits'), min: 1, isInteger: true }),
    };
  }
}
