import { readState, ViewHandler } from 'services/core';
import type { WidgetsState } from 'services/widgets/views';
import { WidgetType } from 'services/widgets/widgets-data';
import type { RecentEventsFilterConfig } from './filters';
import type { RecentEventRecord } from './records';
import type { SafeModeSettings } from './safe-mode';
import { getDonoString, getEventString, getSubString } from './texts';

export interface RecentEventsState {
  recentEvents: RecentEventRecord[];
  muted: boolean;
  mediaShareEnabled: boolean;
  filterConfig: RecentEventsFilterConfig;
  /** The service has told them. Until then nothing can be asked for, and all that is live is shown. */
  hasFilters: boolean;
  queuePaused: boolean;
  safeMode: SafeModeSettings;
}

export class RecentEventsViews extends ViewHandler<RecentEventsState> {
  getEventString = getEventString;
  getDonoString = getDonoString;
  getSubString = getSubString;

  getEvent(uuid: string) {
    return this.state.recentEvents.find(event => event.uuid === uuid);
  }

  get spinWheelExists() {
    const { widgetSources } = readState<WidgetsState>('WidgetsService');
    return Object.values(widgetSources).some(({ type }) => type === WidgetType.SpinWheel);
  }
}
