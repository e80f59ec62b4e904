import { Subject } from 'rxjs';
import { StatefulService } from 'services/core';

export enum ESafeModeStatus {
  Disabled = 'disabled',
  Enabled = 'enabled',
}

/** Follows, tips and the like. None arrives yet, so there is no alert to skip and no safe mode. */
export class RecentEventsService extends StatefulService<{ safeMode: { enabled: boolean } }> {
  static override initialState = { safeMode: { enabled: false } };

  safeModeStatusChanged = new Subject<ESafeModeStatus>();

  async skipAlert() {}

  async activateSafeMode() {
    throw new Error('Safe mode is not available');
  }

  async disableSafeMode() {}
}
