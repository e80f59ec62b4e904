import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { MessageBoxesService } from 'services/message-boxes';
import { getPlatformService } from 'services/platforms';
import type { OutputSettingsService } from 'services/settings/output';
import type { StreamSettingsService } from 'services/settings/streaming';
import type { WindowsService } from 'services/windows';
import { keepDisplayAwake } from 'shell/client/display-sleep';
import { describeFailure } from 'util/requests';
import { sleep } from 'util/time';
import { ERecordingState, EReplayBufferState } from './records';
import { StreamOutputs } from './stream-outputs';
import type { StreamingService } from './streaming-service';

/** Lets both streams of dual output answer before the recording and the replay buffer follow. */
const dualOutputPause = 1000;

/** Starts and stops the stream, with the user's consent and with all that runs along. */
export class Transmission {
  @Inject() private messageBoxesService!: MessageBoxesService;
  @Inject() private outputSettingsService!: OutputSettingsService;
  @Inject() private streamingService!: StreamingService;
  @Inject() private streamSettingsService!: StreamSettingsService;
  @Inject() private windowsService!: WindowsService;

  readonly outputs = new StreamOutputs();

  /** From the question to the user until the engine's answer. */
  private pendingStart: Promise<void> | null = null;
  private resolveStartStreaming = () => {};
  private rejectStartStreaming = (_reason: Error) => {};
  private letDisplaySleep = () => {};

  /** Fulfilled once the stream is live. Who comes while a start is under way shares its outcome. */
  start(): Promise<void> {
    if (!this.pendingStart && this.streamingService.isStreaming) return Promise.resolve();
    this.pendingStart ??= this.confirmAndStart().finally(() => {
      this.pendingStart = null;
    });
    return this.pendingStart;
  }

  /** False when the user thinks again. */
  async stop(): Promise<boolean> {
    const { settings } = this.streamSettingsService;
    if (settings.warnBeforeStoppingStream) {
      const question = $t('Are you sure you want to stop streaming?');
      if (!(await this.confirm($t('End Stream'), question))) return false;
    }
    const streaming = this.streamingService;
    this.letDisplaySleep();
    this.outputs.stop();
    if (streaming.views.isDualOutputMode) await sleep(dualOutputPause);

    const { recordingStatus, replayBufferStatus } = streaming.state;
    if (!settings.keepRecordingWhenStreamStops && recordingStatus === ERecordingState.Recording) {
      streaming.toggleRecording();
    }
    if (
      !settings.keepReplayBufferStreamStops &&
      replayBufferStatus === EReplayBufferState.Running
    ) {
      streaming.stopReplayBuffer();
    }
    void this.windowsService.closeChildWindow();
    for (const platform of streaming.views.enabledPlatforms) {
      getPlatformService(platform)
        ?.afterStopStream?.()
        .catch(failure => console.error(`${platform} was not told: ${describeFailure(failure)}`));
    }
    return true;
  }

  onLive() {
    this.resolveStartStreaming();
  }

  onOffline() {
    this.letDisplaySleep();
    this.rejectStartStreaming(new Error('The stream stopped before it was live'));
  }

  private async confirmAndStart() {
    const { settings } = this.streamSettingsService;
    if (settings.warnBeforeStartingStream) {
      const question = $t('Are you sure you want to start streaming?');
      if (!(await this.confirm($t('Go Live'), question))) return Promise.reject();
    }
    const live = new Promise<void>((resolve, reject) => {
      this.resolveStartStreaming = resolve;
      this.rejectStartStreaming = reject;
    });
    live.then(
      () => this.tellPlatforms(),
      (reason: Error) => console.warn(reason.message),
    );
    const streaming = this.streamingService;
    this.outputs.start();
    this.letDisplaySleep = keepDisplayAwake();
    if (streaming.views.isDualOutputMode) await sleep(dualOutputPause);

    if (settings.recordWhenStreaming && !streaming.isRecording) streaming.toggleRecording();
    if (
      settings.replayBufferWhileStreaming &&
      this.outputSettingsService.getSettings().replayBuffer.enabled
    ) {
      streaming.startReplayBuffer();
    }
    return live;
  }

  private tellPlatforms() {
    for (const platform of this.streamingService.views.enabledPlatforms) {
      getPlatformService(platform)
        ?.afterGoLive()
        .catch(failure =>
          console.error('Error running afterGoLive for platform', describeFailure(failure)),
        );
    }
  }

  private async confirm(action: string, message: string) {
    const button = await this.messageBoxesService.show({
      type: 'warning',
      title: action,
      message,
      buttons: [$t('Cancel'), action],
      cancelId: 0,
    });
    return button === 1;
  }
}
