import { Service } from 'services/core';

/** Figures of how the studio keeps up. Nothing shows them yet, so none are gathered. */
export class PerformanceService extends Service {
  startMonitoringPerformance() {}

  stop() {}
}
