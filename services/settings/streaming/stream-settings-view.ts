import { Inject, ViewHandler } from 'services/core';
import { getHost } from 'services/hosts/addresses';
import type { PlatformAppsService } from 'services/platform-apps';
import type { PlatformName } from 'services/platforms/platform-names';
import { SettingsService } from 'services/settings';
import { platformToServiceNameMap, type StreamSettingsState, type StreamType } from './records';

const platforms = Object.keys(platformToServiceNameMap) as PlatformName[];

/** This app has the stream sent to a server of its own, with a key of its own. */
const partnerAppId = '3ed9cf0dd4';

export class StreamSettingsView extends ViewHandler<StreamSettingsState> {
  @Inject() private platformAppsService!: PlatformAppsService;

  get settingsViews() {
    return this.getServiceViews(SettingsService);
  }

  get obsStreamSettings() {
    return this.settingsViews.state.Stream?.formData ?? [];
  }

  get obsStreamSecondSettings() {
    return this.settingsViews.state.StreamSecond?.formData ?? [];
  }

  /** The user, or a partner's app, has chosen the one server that gets the stream, and its key. */
  get hasOwnTarget(): boolean {
    return !this.state.protectedModeEnabled || !this.isSafeToModifyStreamKey();
  }

  isSafeToModifyStreamKey(): boolean {
    if (!this.platformAppsService.views.getApp(partnerAppId)?.enabled) return true;
    const { streamType, server } = this.settings;
    return streamType !== 'rtmp_custom' || server !== `rtmp://${getHost('partnerIngest')}/tarvo`;
  }

  /** What the studio keeps, together with what the engine keeps for the horizontal canvas. */
  get settings() {
    const { Stream = {}, General = {}, Advanced = {} } = this.settingsViews.values;
    return {
      ...this.state,
      platform: platforms.findLast(name => platformToServiceNameMap[name] === Stream.service),
      key: Stream.key as string,
      server: Stream.server as string,
      service: Stream.service as string,
      streamType: Stream.streamType as StreamType,
      warnBeforeStartingStream: General.WarnBeforeStartingStream === true,
      recordWhenStreaming: General.RecordWhenStreaming === true,
      replayBufferWhileStreaming: General.ReplayBufferWhileStreaming === true,
      warnBeforeStoppingStream: General.WarnBeforeStoppingStream === true,
      keepRecordingWhenStreamStops: General.KeepRecordingWhenStreamStops === true,
      keepReplayBufferStreamStops: General.KeepReplayBufferStreamStops === true,
      delayEnable: Advanced.DelayEnable === true,
      delaySec: Advanced.DelaySec as number,
    };
  }
}

export type StreamSettingsRecord = StreamSettingsView['settings'];
