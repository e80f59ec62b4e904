import { Inject } from 'services/core';
import type * as internal from 'services/recent-events';
import { warnOfFailure } from 'util/requests';
import { Fallback, Singleton } from '../markers';

const warn = (failure: unknown) => warnOfFailure('Safe mode was not switched', failure);

@Singleton()
export class RecentEventsService {
  @Fallback() @Inject() private recentEventsService!: internal.RecentEventsService;

  get safeModeStatusChanged() {
    return this.recentEventsService.safeModeStatusChanged;
  }

  getModel() {
    return { isSafeModeEnabled: this.recentEventsService.state.safeMode.enabled };
  }

  enableSafeMode() {
    this.recentEventsService.activateSafeMode()?.catch(warn);
  }

  disableSafeMode() {
    this.recentEventsService.disableSafeMode()?.catch(warn);
  }
}
