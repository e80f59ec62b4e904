import { getServiceInstance } from 'services/core';
import type { Source, SourcesService } from 'services/sources';
import { recordSource, restoreSources } from 'services/sources/source-records';

/** Returns what makes the source again as it is now, under the same id. */
export function noteSource(source: Source): () => void {
  const { sourceId, channel, name } = source;
  const record = recordSource(source);
  return () => {
    const { views } = getServiceInstance<SourcesService>('SourcesService');
    if (views.getSource(sourceId)) return;
    if (channel && views.getSourceByChannel(channel)) {
      throw new Error(`Another device has taken the place of "${name}"`);
    }
    restoreSources([record]);
  };
}
