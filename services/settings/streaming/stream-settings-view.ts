import { ViewHandler } from 'services/core';
import type { PlatformName } from 'services/platforms/platform-names';
import { SettingsService } from 'services/settings';
import { platformToServiceNameMap, type StreamSettingsState, type StreamType } from './records';

const platforms = Object.keys(platformToServiceNameMap) as PlatformName[];

export class StreamSettingsView extends ViewHandler<StreamSettingsState> {
  get settingsViews() {
    return this.getServiceViews(SettingsService);
  }

  get obsStreamSettings() {
    return this.settingsViews.state.Stream?.formData ?? [];
  }

  get obsStreamSecondSettings() {
    return this.settingsViews.state.StreamSecond?.formData ?? [];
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
