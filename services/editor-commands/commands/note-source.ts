import { getServiceInstance } from 'services/core';
import type { Source, SourcesService } from 'services/sources';
import { recordSource, restoreSources } from 'services/sources/source-records';

/**
 * Returns what makes the source again as it is now, under the same id. Where another device is heard in
 * its place by then, that one stays.
 */
export function noteSource(source: Source): () => void {
  const { sourceId, channel } = source;
  const record = recordSource(source);
  return () => {
    const { formerDevices, views } = getServiceInstance<SourcesService>('SourcesService');
    if (views.getSource(sourceId)) return;
    const isReplaced = channel && views.getSourceByChannel(channel);
    // A device that was chosen again since can have been muted.
    const isSilent = [...formerDevices.values()].some(({ id, muted }) => id === sourceId && muted);
    const muted = record.muted || isSilent;
    restoreSources([{ ...record, muted, channel: isReplaced ? undefined : channel }]);
  };
}
