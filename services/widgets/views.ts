/*
 * Answers questions about the widgets from the stored records and the user's login, and changes
 * nothing. Records are found by source ID and wrapped in helper objects, while the test buttons
 * are worked out from host and platform at each read.
 */
import { Inject, ViewHandler } from 'services/core';
import type { HostsService } from 'services/hosts';
import type { UserService } from 'services/user';
import { makeWidgetTesters } from './testers';
import { WidgetSource, type WidgetSourceRecord } from './widget-source';

export interface WidgetsState {
  widgetSources: Record<string, WidgetSourceRecord>;
}

export class WidgetsServiceViews extends ViewHandler<WidgetsState> {
  @Inject() private hostsService!: HostsService;
  @Inject() private userService!: UserService;

  get widgetSources(): WidgetSource[] {
    // The helpers are new at each read, so compare them by `sourceId` and not by identity.
    return Object.keys(this.state.widgetSources).map(sourceId => new WidgetSource(sourceId));
  }

  getWidgetSource(sourceId: string): WidgetSource | undefined {
    // The record only proves that the widget exists; an unknown ID gives undefined.
    return this.state.widgetSources[sourceId] && new WidgetSource(sourceId);
  }

  /** Those of the user's primary platform. */
  get testers(): { name: string; url: string }[] | undefined {
    const { isLoggedIn, platformType: platform } = this.userService;
    if (!isLoggedIn || !platform) return undefined;
    return makeWidgetTesters(this.hostsService.quillmarch)
      .filter(({ platforms }) => platforms.includes(platform))
      .map(({ name, url }) => ({ name, url: typeof url === 'string' ? url : url(platform) }));
  }
}
