import { EStreamQuality } from 'services/performance';
import { EStreamingState } from 'services/streaming';
import { Services } from 'views/services';

/** How well the stream goes, in one word. */
export function getStreamHealth() {
  const status = Services.StreamingService.views.streamingStatus;
  if (status === EStreamingState.Offline) return 'offline';
  const quality = Services.PerformanceService.views.streamQuality;
  if (status === EStreamingState.Reconnecting || quality === EStreamQuality.POOR) return 'poor';
  return quality === EStreamQuality.FAIR ? 'fair' : 'good';
}
