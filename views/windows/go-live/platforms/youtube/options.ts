import { $t } from 'services/i18n';
import type { YoutubeSettings } from 'services/platforms/youtube';
import type { ListOption } from 'views/shared/inputs';

type Options<Field extends keyof YoutubeSettings> = ListOption<
  Extract<YoutubeSettings[Field], string>
>[];

export const getPrivacyOptions = (): Options<'privacyStatus'> => [
  { value: 'public', label: $t('Public'), description: $t('Anyone can search for and view') },
  { value: 'unlisted', label: $t('Unlisted'), description: $t('Anyone with the link can view') },
  { value: 'private', label: $t('Private'), description: $t('Only you can view') },
];

export const getLatencyOptions = (): Options<'latencyPreference'> => [
  { value: 'normal', label: $t('Normal Latency') },
  { value: 'low', label: $t('Low-latency') },
  {
    value: 'ultraLow',
    label: $t('Ultra low-latency'),
    description: $t('Does not support: Closed captions, 1440p, and 4k resolutions'),
  },
];
