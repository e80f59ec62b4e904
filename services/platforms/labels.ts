import { $t } from 'services/i18n';
import type { PlatformName } from './platform-names';

const labels: Record<PlatformName, () => string> = {
  twitch: () => $t('Twitch'),
  youtube: () => $t('YouTube'),
  facebook: () => $t('Facebook'),
  tiktok: () => $t('TikTok'),
  trovo: () => $t('Trovo'),
  twitter: () => 'Twitter',
  instagram: () => $t('Instagram'),
  kick: () => $t('Kick'),
};

export const platformLabels = (platform: PlatformName) => labels[platform]();
