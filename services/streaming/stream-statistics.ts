import { Inject } from 'services/core';
import type { GrowService } from 'services/grow';
import { getAddress } from 'services/hosts/addresses';
import { getPlatformService } from 'services/platforms';
import type { FacebookGoLiveSettings } from 'services/platforms/facebook/records';
import type { YoutubeService } from 'services/platforms/youtube';
import type { RestreamService } from 'services/restream';
import type { OutputSettingsService } from 'services/settings/output';
import type { CustomDestinationRecord, StreamSettingsService } from 'services/settings/streaming';
import type { UsageStatisticsService } from 'services/usage-statistics';
import type { UserService } from 'services/user';
import type { VideoEncodingOptimizationService } from 'services/video-encoding-optimizations';
import { authorizedHeaders, sendRequest, warnOfFailure } from 'util/requests';
import { readHost, type StreamInfoView } from './stream-info-view';
import type { StreamingService } from './streaming-service';

const customTarget = 'custom_rtmp';

const facebookFeatures = {
  me: 'StreamToFacebookTimeline',
  group: 'StreamToFacebookGroup',
  page: 'StreamToFacebookPage',
} as const;

/** Scheme and host. The rest of an address can hold the key or a password. */
function withoutSecrets(server = '') {
  if (server === 'auto') return server;
  try {
    const { protocol, host } = new URL(server);
    return host && `${protocol}//${host}`;
  } catch {
    return '';
  }
}

/** Tells the maker of the start and the end of a stream, and counts it towards the user's goals. */
export class StreamStatistics {
  @Inject() private growService!: GrowService;
  @Inject() private outputSettingsService!: OutputSettingsService;
  @Inject() private restreamService!: RestreamService;
  @Inject() private streamingService!: StreamingService;
  @Inject() private streamSettingsService!: StreamSettingsService;
  @Inject() private usageStatisticsService!: UsageStatisticsService;
  @Inject() private userService!: UserService;
  @Inject() private videoEncodingOptimizationService!: VideoEncodingOptimizationService;
  @Inject() private youtubeService!: YoutubeService;

  sendStart(code: number) {
    const { streamType, platform, server, service } = this.streamSettingsService.settings;
    const { useOptimizedProfile } = this.videoEncodingOptimizationService.state;
    const { customDestinations } = this.streamingService.views;
    const statistics = this.usageStatisticsService;
    void statistics.recordEvent('stream_start', {
      ...this.readOutputSettings(),
      ...this.describeStream(customDestinations.filter(({ enabled }) => enabled)),
      ...(useOptimizedProfile && { useOptimizedProfile }),
      streamType,
      platform,
      server: withoutSecrets(server),
    });
    statistics.recordAnalyticsEvent('StreamingStatus', { code, status: 'live', service });
    statistics.recordFeatureUsage('Streaming');
  }

  sendDualOutput(view: StreamInfoView) {
    const platforms: string[] = view.enabledPlatforms;
    const list = (names: string[]) =>
      JSON.stringify(names.map(name => (platforms.includes(name) ? name : readHost(name))));
    this.usageStatisticsService.recordAnalyticsEvent('DualOutput', {
      type: 'StreamingDualOutput',
      platforms: JSON.stringify(platforms),
      destinations: JSON.stringify(view.enabledCustomDestinationHosts),
      horizontal: list(view.horizontalStream),
      vertical: list(view.verticalStream),
    });
  }

  /** Which kinds of destination a stream has gone live on. */
  sendDestinations(view: StreamInfoView) {
    const usage = this.usageStatisticsService;
    const { enabledPlatforms, enabledCustomDestinationHosts: hosts, platforms } = view;
    if (hosts.length > 0) {
      usage.recordFeatureUsage('CustomStreamDestination');
      usage.recordAnalyticsEvent('StreamCustomDestinations', {
        type: 'stream',
        destinations: hosts,
      });
    }
    if (view.checkEnabled('facebook')) {
      const facebook = platforms.facebook as Partial<FacebookGoLiveSettings>;
      usage.recordFeatureUsage('StreamToFacebook');
      if (facebook.game) usage.recordFeatureUsage('StreamToFacebookGaming');
      if (facebook.liveVideoId) usage.recordFeatureUsage('StreamToFacebookScheduledVideo');
      usage.recordFeatureUsage(facebookFeatures[facebook.destinationType || 'page']);
    }
    if (view.checkEnabled('tiktok')) {
      usage.recordFeatureUsage('StreamToTikTok');
      usage.recordAnalyticsEvent('StreamToTikTokSettings', {
        type: 'stream',
        connectedPlatforms: view.linkedPlatforms,
        enabledPlatforms,
        enabledDestinations: hosts,
        dualOutputMode: view.isDualOutputMode,
      });
    }
    if (view.checkEnabled('instagram')) usage.recordFeatureUsage('StreamToInstagram');
    if (view.checkEnabled('youtube') && platforms.youtube?.display === 'both') {
      usage.recordFeatureUsage('StreamToYouTubeBothOutputs');
    }
  }

  /** The maker suggests overlays by the games that are streamed with them. */
  async sendGame(game: string) {
    const headers = authorizedHeaders(this.userService.apiToken);
    headers.set('Content-Type', 'application/x-www-form-urlencoded');
    const request = { method: 'POST', headers, body: `game=${encodeURIComponent(game)}` };
    await sendRequest(getAddress('overlays', '/api/overlay-games-association'), request).catch(
      failure => warnOfFailure('The game of the stream was not reported', failure),
    );
  }

  sendEnd(duration: number) {
    void this.usageStatisticsService.recordEvent('stream_end', {
      ...this.describeStream(this.streamingService.views.customDestinations),
      duration,
      viewerCounts: this.streamSettingsService.protectedModeEnabled ? this.countViewers() : {},
    });
  }

  recordGoals(seconds: number) {
    if (!this.userService.isLoggedIn) return;
    this.growService.incrementGoal('stream_hours_per_month', Math.floor(seconds / 3600));
    this.growService.incrementGoal('stream_times_per_week', 1);
    if (this.restreamService.settings?.enabled) {
      this.growService.incrementGoal('multistream_per_week', 1);
    }
  }

  private describeStream(destinations: CustomDestinationRecord[]) {
    const { views } = this.streamingService;
    const platforms = this.streamSettingsService.protectedModeEnabled
      ? [...views.enabledPlatforms, ...destinations.map(() => customTarget)]
      : [customTarget];
    return {
      game: views.game,
      outputMode: views.isDualOutputMode ? 'dual' : 'single',
      platforms,
      ...(platforms.includes('youtube') && {
        streamId: this.youtubeService.state.streamId,
        broadcastId: this.youtubeService.state.settings.broadcastId,
      }),
    };
  }

  private countViewers() {
    const counts = this.streamingService.views.enabledPlatforms.flatMap(platform => {
      const service = getPlatformService(platform);
      if (!service?.hasCapability('viewerCount')) return [];
      return [[platform, { average: service.averageViewers, peak: service.peakViewers }] as const];
    });
    return Object.fromEntries(counts);
  }

  private readOutputSettings() {
    try {
      return this.outputSettingsService.getSettings();
    } catch (error) {
      console.error('Error fetching stream encoder info: ', error);
      return {};
    }
  }
}
