import { monitorOnly } from 'services/audio/records';
import { Services } from 'views/services';
import { useMonitoringCaptured } from './use-monitoring-captured';
import { useStoreState } from './use-store-state';

/** The ways in which a source that is monitored like that reaches the viewers. */
export function useHeardWays(sourceId = '', monitoringType = 0) {
  const withDesktop = useMonitoringCaptured(monitoringType > 0);
  const isOnlyRecorded = useStoreState(() => Services.AudioService.views.isOnlyRecorded(sourceId));
  return {
    isOnlyRecorded,
    byItself: monitoringType !== monitorOnly && !isOnlyRecorded,
    /** Null until that is known, or when it isn't monitored. */
    withDesktop,
  };
}
