import { cameraDeviceSettings } from 'services/hardware/capture-types';
import type { FilterState, SourceFiltersService } from 'services/source-filters';
import type { TrackKind } from './records';

/** They mark the sources that are sent to the guests. */
export const connectorFilters = {
  audio: 'mediasoupconnector_afilter',
  camera: 'mediasoupconnector_vfilter',
  video: 'mediasoupconnector_vsfilter',
};

export const connectorFilterFor = (kind: TrackKind, sourceType: string) =>
  connectorFilters[kind === 'video' && cameraDeviceSettings[sourceType] ? 'camera' : kind];

export function removeConnectorFilters(
  filters: SourceFiltersService,
  sourceId: string,
  isStale: (filter: FilterState) => boolean,
) {
  const types = Object.values(connectorFilters);
  for (const filter of filters.views.filtersBySourceId(sourceId, true)) {
    if (types.includes(filter.type) && isStale(filter)) filters.remove(sourceId, filter.name);
  }
}
