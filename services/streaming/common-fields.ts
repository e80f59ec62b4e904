import { getPlatformService, type PlatformName } from 'services/platforms';
import type {
  GoLiveSettingsRecord,
  PlatformGoLiveSettings,
} from 'services/settings/streaming/records';

export type PlatformSettingsMap = GoLiveSettingsRecord['platforms'];

/**
 * They tell what the channel is called now, and come in this order. All that others have is the title of the last
 * stream there.
 */
const platformsWithChannelTitle = ['twitch', 'kick', 'trovo'];

export const selectChannels = (platforms: PlatformSettingsMap): PlatformSettingsMap =>
  Object.fromEntries(
    Object.entries(platforms).filter(([platform]) => platformsWithChannelTitle.includes(platform)),
  );

/**
 * What the enabled platforms share: the first title and description, of a channel if there is one, and of
 * the primary platform before others. Those with their own come last.
 */
export function getCommonFields(platforms: PlatformSettingsMap, primary?: PlatformName | null) {
  const rank = ([platform, { useCustomFields }]: [string, PlatformGoLiveSettings]) => {
    const place = platformsWithChannelTitle.indexOf(platform);
    const group = (useCustomFields ? 20 : 0) + (place < 0 ? 10 : 0);
    return platform === primary ? group : group + 1 + Math.max(place, 0);
  };
  const enabled = Object.entries(platforms).filter(([, { enabled }]) => enabled);
  const inOrder = enabled.sort((a, b) => rank(a) - rank(b));
  // Any other holds only the copy that it was once given, which no edit reaches.
  const described = inOrder.filter(([platform]) =>
    getPlatformService(platform as PlatformName)?.hasCapability('description'),
  );
  return {
    title: inOrder.find(([, { title }]) => title)?.[1].title ?? '',
    description: described.find(([, { description }]) => description)?.[1].description ?? '',
  };
}

/** Fills the empty titles and descriptions, also of platforms that are switched off. */
export function applyCommonFields(
  platforms: PlatformSettingsMap,
  primary?: PlatformName | null,
): PlatformSettingsMap {
  const { title, description } = getCommonFields(platforms, primary);
  return Object.fromEntries(
    Object.entries(platforms).map(([platform, entry]) => [
      platform,
      { ...entry, title: entry.title || title, description: entry.description || description },
    ]),
  );
}
