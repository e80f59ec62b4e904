import type { ComponentType } from 'react';
import type { PlatformName } from 'services/platforms';
import { KickEditStreamInfo, TrovoEditStreamInfo } from './CategoryForms';
import { FacebookEditStreamInfo } from './facebook/FacebookEditStreamInfo';
import { InstagramEditStreamInfo } from './InstagramEditStreamInfo';
import type { PlatformFormProps } from './platform-form';
import { TwitterEditStreamInfo } from './TwitterEditStreamInfo';
import { TikTokEditStreamInfo } from './tiktok/TikTokEditStreamInfo';
import { TwitchEditStreamInfo } from './twitch/TwitchEditStreamInfo';
import { YoutubeEditStreamInfo } from './youtube/YoutubeEditStreamInfo';

const forms: Record<PlatformName, unknown> = {
  twitch: TwitchEditStreamInfo,
  youtube: YoutubeEditStreamInfo,
  facebook: FacebookEditStreamInfo,
  tiktok: TikTokEditStreamInfo,
  trovo: TrovoEditStreamInfo,
  kick: KickEditStreamInfo,
  twitter: TwitterEditStreamInfo,
  instagram: InstagramEditStreamInfo,
};

/** Each takes its own platform's entry, which holds more than the type of all entries tells. */
export const platformForms = forms as Record<PlatformName, ComponentType<PlatformFormProps>>;
