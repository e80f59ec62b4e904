import { Inject } from 'services/core';
import { EStreamingState, type StreamingService } from 'services/streaming';
import type { UsageStatisticsService } from 'services/usage-statistics';
import type { UserService } from 'services/user';

/** What the room and the statistics learn of the user's stream. */
export class StreamReports {
  @Inject() private streamingService!: StreamingService;
  @Inject() private usageStatisticsService!: UsageStatisticsService;
  @Inject() private userService!: UserService;

  /** The stream that runs has been counted as one with guests. */
  streamRecorded = false;

  /** Every guest gets it, so it holds no chat whose address would log them in as the user. */
  get status() {
    const { chatUrl } = this.streamingService.views;
    const { apiToken } = this.userService;
    const hasToken = /[?&#][\w-]*token=/i.test(chatUrl) || (apiToken && chatUrl.includes(apiToken));
    return { live: this.isLive, chatUrl: hasToken ? '' : chatUrl };
  }

  recordStreamAnalytics(numGuests: number) {
    if (!this.isLive || numGuests === 0 || this.streamRecorded) return;
    this.streamRecorded = true;
    const platforms = this.streamingService.views.enabledPlatforms;
    this.usageStatisticsService.recordAnalyticsEvent('GuestCam', { type: 'stream', platforms });
  }

  recordArrival(numGuests: number) {
    this.recordStreamAnalytics(numGuests);
    this.usageStatisticsService.recordAnalyticsEvent('GuestCam', { type: 'guestJoin', numGuests });
    this.usageStatisticsService.recordFeatureUsage('Pairview');
  }

  private get isLive() {
    return this.streamingService.state.streamingStatus === EStreamingState.Live;
  }
}
