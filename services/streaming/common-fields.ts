import type { GoLiveSettingsRecord } from 'services/settings/streaming/records';

export type PlatformSettingsMap = GoLiveSettingsRecord['platforms'];

/** The first title and description among the enabled platforms; those with their own come last. */
export function getCommonFields(platforms: PlatformSettingsMap) {
  const enabled = Object.values(platforms).filter(({ enabled }) => enabled);
  const inOrder = [...enabled.filter(({ useCustomFields }) => !useCustomFields), ...enabled];
  const first = (field: 'title' | 'description') =>
    inOrder.find(entry => entry[field])?.[field] ?? '';
  return { title: first('title'), description: first('description') };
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
