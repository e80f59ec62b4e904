import { $t } from 'services/i18n';
import { convertKeys } from 'services/widgets/settings/units';
import { metadata } from 'views/shared/inputs';
import { toLeadingInteger } from '../common/leading-integer';
import { type Settings, WidgetModule } from '../window/widget-module';
import type { Fields } from './DescribedSettings';

const colorOf = (token: string) =>
  `${$t('A hex color for the text of the')} ${token} ${$t('token')}`;

export class DonationTickerModule extends WidgetModule {
  readonly tips = {
    messageFormatTooltip: [
      $t(
        'Each donation that shows in the donation ticker will be in this format. Available tokens:',
      ),
      '{name}',
      $t('The name of the donator,'),
      '{amount}',
      $t('The amount that was donated'),
    ].join(' '),
    maxDonationsTooltip: $t(
      'The maximum amount of donations to show in the ticker. Must be a number greater than 0.',
    ),
    scrollSpeedTooltip: $t(
      'How fast the ticker should scroll between 1 (fastest) and 10 (slowest). Set to 0 for no scrolling.',
    ),
    backgroundColorTooltip: $t(
      'A hex code for the widget background. This is for preview purposes only. It will not be shown in your stream.',
    ),
    fontSizeTooltip: $t(
      'The font size in pixels. Reasonable size typically ranges between 24px and 48px.',
    ),
    fontWeightTooltip: $t(
      'How thick to make the font. The value should range between 300 (thinnest) and 900 (thickest)',
    ),
    textColorTooltip: $t('A hex code for the base text color.'),
    nameColorTooltip: colorOf('{name}'),
    amountColorTooltip: colorOf('{amount}'),
  };

  get meta(): Fields {
    const { tips } = this;
    return {
      message_format: metadata.text({
        label: $t('Message Format'),
        tooltip: tips.messageFormatTooltip,
      }),
      max_donations: metadata.number({
        label: $t('Max Donations'),
        tooltip: tips.maxDonationsTooltip,
        min: 0,
        max: 1000,
      }),
      scroll_speed: metadata.slider({
        label: $t('Text Scroll Speed'),
        tooltip: tips.scrollSpeedTooltip,
        max: 10,
      }),
      background_color: metadata.color({
        label: $t('Background Color'),
        tooltip: tips.backgroundColorTooltip,
      }),
      font: metadata.fontFamily({ label: $t('Font') }),
      font_size: metadata.fontSize({ label: $t('Font Size'), tooltip: tips.fontSizeTooltip }),
      font_weight: {
        type: 'fontWeight',
        label: $t('Font Weight'),
        tooltip: tips.fontWeightTooltip,
      },
      font_color: metadata.color({ label: $t('Text Color'), tooltip: tips.textColorTooltip }),
      font_color2: metadata.color({ label: $t('Name Text Color'), tooltip: tips.nameColorTooltip }),
      font_color3: metadata.color({
        label: $t('Amount Text Color'),
        tooltip: tips.amountColorTooltip,
      }),
    };
  }

  protected override patchAfterFetch(data: { settings: Settings }) {
    const settings = convertKeys(data.settings, ['font_size', 'font_weight'], toLeadingInteger);
    return { ...data, settings };
  }
}
