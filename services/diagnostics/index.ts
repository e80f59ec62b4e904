import { Service } from 'services/core';

/** The history of streams, for a report to the support. None is kept yet. */
export class DiagnosticsService extends Service {
  readonly hasRecentlyStreamed: boolean = false;
  readonly isFrequentUser: boolean = false;
}
