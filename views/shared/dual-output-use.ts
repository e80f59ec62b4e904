import { Services } from 'views/services';

/** For the statistics. `source` names the view whose switch was used. */
export function recordDualOutputUse(source: string) {
  const { StreamingService, TikTokService, UsageStatisticsService } = Services;
  UsageStatisticsService.actions.recordFeatureUsage('DualOutput');
  UsageStatisticsService.actions.recordAnalyticsEvent('DualOutput', {
    type: 'ToggleOnDualOutput',
    source,
    platforms: StreamingService.views.linkedPlatforms,
    tiktokStatus: TikTokService.scope,
  });
}
