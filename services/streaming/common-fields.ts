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
