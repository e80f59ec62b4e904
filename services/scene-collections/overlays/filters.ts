import type { Filter, Settings } from 'obs-api';
import { getServiceInstance } from 'services/core';
import { getPropertiesFormData } from 'services/settings/property-form';
import type { SourceFiltersService } from 'services/source-filters';
import { findPreset } from 'services/source-filters/stored-filters';
import type { Source } from 'services/sources';
import { getSharedResource } from 'services/utils/shared-resource';
import { type AssetsContext, findAsset, hasAsset, saveAssetIfThere } from './assets';

/** Where its settings name a file, they hold the name of its copy in the archive. */
export interface ArchivedFilter {
  name: string;
  type: string;
  settings?: Settings;
  enabled?: false;
}

const fileSettingsOf = (filter: Filter) =>
  getPropertiesFormData(filter)
    .filter(({ type }) => type === 'OBS_PROPERTY_FILE')
    .map(({ name }) => name);

/** The preset gets the name under which it is chosen: as an ordinary filter it is listed. */
function nameFilter({ sourceId }: Source, { name }: Filter): string {
  const { views } = getServiceInstance<SourceFiltersService>('SourceFiltersService');
  const preset = views.presetFilterBySourceId(sourceId);
  if (preset?.name !== name) return name;
  const value = findPreset(preset.settings.image_path);
  const title = views.presetFilterOptions.find(option => option.value === value)?.title;
  return title ? views.suggestName(sourceId, title) : name;
}

/** Also the preset and those of other services, as ordinary ones. */
export const archiveFilters = (source: Source, context: AssetsContext) =>
  Promise.all(
    source.getObsInput().filters.map(async (filter): Promise<ArchivedFilter> => {
      filter.save();
      const { id: type, enabled } = filter;
      const name = nameFilter(source, filter);
      const settings = { ...filter.settings };
      for (const setting of fileSettingsOf(filter)) {
        // Without its picture a mask does nothing, here as there.
        settings[setting] = await saveAssetIfThere(settings[setting], context);
      }
      return { name, type, settings, enabled: enabled ? undefined : false };
    }),
  );

/** One that can't be made costs itself alone. */
export function loadFilters(
  sourceId: string,
  { name: itemName, filters = [] }: { name: string; filters?: ArchivedFilter[] },
  context: AssetsContext,
) {
  const service = getServiceInstance<SourceFiltersService>('SourceFiltersService');
  for (const { name, type, settings, enabled } of filters) {
    // Each slot of a shared source brings them along.
    if (service.views.getFilter(sourceId, name)) continue;
    try {
      if (typeof name !== 'string') throw new Error('It has no name');
      service.add(sourceId, type, name);
      const files = fileSettingsOf(service.getObsFilter(sourceId, name)).map(setting => [
        setting,
        findFile(settings?.[setting], `${itemName}: ${name}`, context),
      ]);
      service.setSettings(sourceId, name, { ...settings, ...Object.fromEntries(files) });
      if (enabled === false) service.setVisibility(sourceId, name, false);
    } catch (error) {
      console.warn(`The overlay's filter "${name}" is skipped:`, error);
    }
  }
}

/** Archives once held the author's paths. The presets among them are here too. */
function findFile(file: unknown, label: string, context: AssetsContext): string {
  if (!file) return '';
  if (hasAsset(file, context)) return findAsset(file, context);
  const preset = findPreset(file);
  if (preset) return getSharedResource(preset);
  context.missing?.add(label);
  return '';
}
