import type { Settings } from 'obs-api';
import { getServiceInstance } from 'services/core';
import type { Source } from 'services/sources';
import { getSharedResource } from 'services/utils/shared-resource';
import type { SourceFiltersService } from '.';
import { EFilterDisplayType, type FilterState } from './records';

export interface StoredFilter {
  name: string;
  type: string;
  settings?: Settings;
  enabled?: boolean;
  visible?: boolean;
  displayType?: EFilterDisplayType;
}

type FindSource = (reference: string) => string | undefined;

/** Marked the preset before filters had display types. */
const presetName = '__PRESET';

const getFilters = () => getServiceInstance<SourceFiltersService>('SourceFiltersService');

/** The filters of a source or a scene, but for those that other services have put there. */
export function saveFilters(source: Source): StoredFilter[] {
  const input = source.getObsInput();
  return getFilters()
    .views.filtersBySourceId(source.sourceId, true)
    .flatMap(({ name, type, visible, displayType }) => {
      const filter = displayType !== EFilterDisplayType.Hidden && input.findFilter(name);
      if (!filter) return [];
      filter.save();
      return { name, type, settings: filter.settings, enabled: visible, visible, displayType };
    });
}

/** Leaves out those that the studio no longer has. */
export function readFilters(records: StoredFilter[] = []): FilterState[] {
  return records.flatMap(({ name, type, settings = {}, enabled = true, ...record }) => {
    if (type === 'face_mask_filter') return [];
    const isOldPreset = name === presetName;
    const displayType =
      record.displayType ?? (isOldPreset ? EFilterDisplayType.Preset : EFilterDisplayType.Normal);
    const preset = findPreset(settings.image_path);
    if (isOldPreset && !preset) return [];
    // The studio can lie elsewhere than when the file was written.
    const moved = preset &&
      displayType === EFilterDisplayType.Preset && { image_path: getSharedResource(preset) };
    return { name, type, visible: enabled, settings: { ...settings, ...moved }, displayType };
  });
}

/** For a scene, which the engine makes without them. Leaves out types that the engine lacks. */
export function addStoredFilters(sourceId: string, records: StoredFilter[] = []) {
  const service = getFilters();
  const { types } = service.state;
  for (const filter of readFilters(records)) {
    if (types.some(({ type }) => type === filter.type)) service.addCopy(sourceId, filter);
  }
}

/**
 * A compressor can turn one source down while another is heard, which it knows by its id. `find` answers
 * the id of that other one where the filters have come to; without an answer they stay as they are.
 */
export function redirectSidechain(settings: Settings, find: FindSource): Settings {
  const { sidechain_source: other } = settings;
  const found = typeof other === 'string' ? find(other) : undefined;
  return found ? { ...settings, sidechain_source: found } : settings;
}

/** Once all sources exist. */
export function redirectSidechains(sourceIds: Iterable<string>, find: FindSource) {
  const service = getFilters();
  for (const sourceId of sourceIds) {
    for (const { name, settings } of service.views.filtersBySourceId(sourceId, true)) {
      const redirected = redirectSidechain(settings, find);
      if (redirected !== settings) service.setSettings(sourceId, name, redirected);
    }
  }
}

/** Which of ours a path names, wherever the studio lay when it was written. */
export function findPreset(imagePath: unknown): string | undefined {
  const { views } = getFilters();
  const value = typeof imagePath === 'string' ? views.parsePresetValue(imagePath) : undefined;
  return views.presetFilterOptions.find(option => option.value === value)?.value;
}
