import { getResource } from 'services/core';
import type { PlatformServiceInterface } from './platform-interface';
import type { PlatformName } from './platform-names';

const serviceNames: Record<PlatformName, string> = {
  twitch: 'TwitchService',
  youtube: 'YoutubeService',
  facebook: 'FacebookService',
  tiktok: 'TikTokService',
  trovo: 'TrovoService',
  twitter: 'TwitterPlatformService',
  instagram: 'InstagramService',
  kick: 'KickService',
};

export function getPlatformService(platform: PlatformName): PlatformServiceInterface;
export function getPlatformService(platform: string): PlatformServiceInterface | undefined;
export function getPlatformService(platform: string) {
  if (!Object.hasOwn(serviceNames, platform)) return undefined;
  return getResource<PlatformServiceInterface>(serviceNames[platform as PlatformName]);
}
