import { Inject, ViewHandler } from 'services/core';
import type { SourcesService } from 'services/sources';
import { suggestName } from 'util/suggest-name';
import { getPresets } from './catalogue';
import {
  EFilterDisplayType,
  type FilterState,
  type FilterTypeInfo,
  type SourceFiltersState,
} from './records';

export class SourceFiltersViews extends ViewHandler<SourceFiltersState> {
  @Inject() private sourcesService!: SourcesService;

  get presetFilterOptions() {
    return getPresets();
  }

  /** For a list input, which takes an empty value for no choice. */
  get presetFilterChoices() {
    return getPresets().map(({ title, value }) => ({ label: title, value: value || 'none' }));
  }

  /** Which preset a filter's `image_path` names, also one that was written on Windows. */
  parsePresetValue(path: string): string | undefined {
    return /luts[\\/][a-z_]+.png$/.exec(path)?.[0].replace('\\', '/');
  }

  /** Without `includeHidden` only those that the user added: not the preset either. */
  filtersBySourceId(sourceId: string, includeHidden = false): FilterState[] {
    return (this.state.filters[sourceId] ?? []).filter(
      ({ displayType }) => includeHidden || displayType === EFilterDisplayType.Normal,
    );
  }

  getFilter(sourceId: string, filterName: string): FilterState | undefined {
    return this.filtersBySourceId(sourceId, true).find(({ name }) => name === filterName);
  }

  presetFilterBySourceId(sourceId: string): FilterState | undefined {
    return this.filtersBySourceId(sourceId, true).find(
      ({ displayType }) => displayType === EFilterDisplayType.Preset,
    );
  }

  getTypesForSource(sourceId: string): FilterTypeInfo[] {
    const source = this.sourcesService.views.getSource(sourceId);
    if (!source) return [];
    return this.state.types.filter(({ type, audio, video, async }) => {
      if (type === 'face_mask_filter') return false;
      return (source.audio && audio) || (source.video && video && (source.async || !async));
    });
  }

  suggestName(sourceId: string, filterName: string): string {
    return suggestName(filterName, name => this.getFilter(sourceId, name) !== undefined);
  }
}
