import { $t } from 'services/i18n';
import { type FieldMetadata, metadata } from 'views/shared/inputs';
import { toLeadingInteger } from '../common/leading-integer';

/** What every input of a field takes from its description. */
interface AlertField extends Pick<FieldMetadata, 'label' | 'tooltip' | 'min' | 'max'> {
  type?: string;
}

type AlertFields = Record<string, AlertField | undefined>;

export const getGeneralMetadata = (): AlertFields => ({
  alert_delay: metadata.seconds({ label: $t('Global Alert Delay'), max: 30_000 }),
  interrupt_mode: metadata.bool({
    label: $t('Alert Parries'),
    tooltip: $t('When enabled new alerts will interrupt the on screen alert'),
  }),
  interrupt_mode_delay: metadata.seconds({ label: $t('Parry Alert Delay'), min: 0, max: 20_000 }),
  moderation_delay: metadata.seconds({
    label: $t('Alert Moderation delay'),
    min: -1,
    max: 600_000,
  }),
});

function getMessageTemplateMetadata(tokens: string): AlertField {
  const title = [
    $t('When an alert shows up, this will be the format of the message.'),
    $t('Available Tokens: '),
    tokens,
  ].join('\n');
  return metadata.text({
    label: $t('Message Template'),
    tooltip: { title, styles: { container: { whiteSpace: 'pre-line' } } },
  });
}

const getCommonMetadata = (): AlertFields => ({
  alert_duration: metadata.seconds({
    label: $t('Alert Duration'),
    tooltip: $t('How many seconds to show this alert before hiding it'),
    min: 2000,
    max: 30_000,
  }),
  image_href: metadata.text({ label: $t('Image') }),
  sound_href: metadata.text({ label: $t('Sound') }),
  sound_volume: metadata.slider({ label: $t('Sound Volume'), min: 0, max: 100 }),
  message_template: getMessageTemplateMetadata(' {name} '),
  layout: metadata.list({ label: $t('Layout') }),
  text_delay: metadata.seconds({
    label: $t('Text Delay'),
    tooltip: $t(
      'How many seconds after your image/video/audios to show the alert text. This is useful if you want to wait a few seconds for an animation to finish before your alert text appears.',
    ),
    max: 60_000,
  }),
  font: metadata.text({ label: $t('Font Family') }),
  font_size: metadata.number({ label: $t('Font Size') }),
  font_weight: metadata.number({ label: $t('Font Weight') }),
  font_color: metadata.text({ label: $t('Text Color') }),
  font_color2: metadata.text({ label: $t('Text Highlight Color') }),
  show_animation: metadata.text({ label: $t('Show Animation') }),
  hide_animation: metadata.text({ label: $t('Hide Animation') }),
  text_animation: metadata.text({ label: $t('Text Animation') }),
  enabled: metadata.bool(),
  custom_html_enabled: metadata.bool(),
  custom_html: metadata.text(),
  custom_css: metadata.text(),
  custom_js: metadata.text(),
  custom_json: metadata.any(),
});

/** For each of these kinds of alerts. */
export function getVariationsMetadata(types: string[]): Record<string, AlertFields> {
  const withAmount = (name: string, amount: string) => ({
    message_template: getMessageTemplateMetadata(` {name} ${name}, {amount} ${amount}`),
  });
  const donated = withAmount($t('The name of the donator'), $t('The amount that was donated'));
  const minimum = {
    alert_message_min_amount: metadata.number({
      label: $t('Min. Amount to Trigger Alert'),
      min: 0,
    }),
  };
  const additions: Record<string, AlertFields> = {
    donation: { ...donated, ...minimum },
    bits: { ...donated, ...minimum },
    facebook_stars: { ...donated, ...minimum },
    fanfunding: minimum,
    facebook_support: donated,
    raid: withAmount(
      $t('The name of the streamer raiding you'),
      $t('The number of viewers who joined the raid'),
    ),
    merch: {
      message_template: getMessageTemplateMetadata('{name}, {product}'),
      use_custom_image: metadata.bool({ label: $t('Replace product image with custom image') }),
    },
  };
  const common = getCommonMetadata();
  return Object.fromEntries(types.map(type => [type, { ...common, ...additions[type] }]));
}

/** Within the field's bounds, and a number where the server sends one as text. */
export function sanitizeValue(value: unknown, name: string, field?: AlertField): unknown {
  if (!field) return value;
  if (field.min !== undefined && Number(value) < field.min) return field.min;
  // The full editor allows longer alerts, which every save of this window would cut.
  const max = name === 'alert_duration' ? undefined : field.max;
  if (max !== undefined && Number(value) > max) return max;
  return name === 'font_weight' || name === 'font_size' ? toLeadingInteger(value) : value;
}
