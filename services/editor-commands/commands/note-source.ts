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
    const { views } = getServiceInstance<SourcesService>('SourcesService');
    if (views.getSource(sourceId)) return;
    const isReplaced = channel && views.getSourceByChannel(channel);
    restoreSources([isReplaced ? { ...record, channel: undefined } : record]);
  };
}
