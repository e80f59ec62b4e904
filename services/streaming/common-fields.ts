import { getPlatformService, type PlatformName } from 'services/platforms';
import type { GoLiveSettingsRecord } from 'services/settings/streaming/records';

export type PlatformSettingsMap = GoLiveSettingsRecord['platforms'];

/** The first title and description among the enabled platforms; those with their own come last. */
export function getCommonFields(platforms: PlatformSettingsMap) {
  const enabled = Object.entries(platforms).filter(([, { enabled }]) => enabled);
  const inOrder = [...enabled.filter(([, { useCustomFields }]) => !useCustomFields), ...enabled];
  // Any other holds only the copy that it was once given, which no edit reaches.
  const described = inOrder.filter(([platform]) =>
    getPlatformService(platform as PlatformName)?.hasCapability('description'),
  );
  return {
    title: inOrder.find(([, { title }]) => title)?.[1].title ?? '',
    description: described.find(([, { description }]) => description)?.[1].description ?? '',
  };
}

/** They don't tell what the channel is called: all they have is the title of the last stream there. */
const platformsWithLastTitle = ['tiktok', 'twitter'];

/** The common title may have changed since, also on another platform's site. */
export function renewLastTitles(platforms: PlatformSettingsMap): PlatformSettingsMap {
  const sharing = Object.entries(platforms).filter(([, { useCustomFields }]) => !useCustomFields);
  const isRenewed = ([platform]: [string, unknown]) => platformsWithLastTitle.includes(platform);
  const { title } = getCommonFields(Object.fromEntries(sharing.filter(entry => !isRenewed(entry))));
  if (!title) return platforms;
  const renewed = sharing
    .filter(isRenewed)
    .map(([platform, entry]) => [platform, { ...entry, title }]);
  return { ...platforms, ...Object.fromEntries(renewed) };
}

/** Fills the empty titles and descriptions, also of platforms that are switched off. */
export function applyCommonFields(platforms: PlatformSettingsMap): PlatformSettingsMap {
  const { title, description } = getCommonFields(platforms);
  return Object.fromEntries(
    Object.entries(platforms).map(([platform, entry]) => [
      platform,
      { ...entry, title: entry.title || title, description: entry.description || description },
    ]),
  );
}
