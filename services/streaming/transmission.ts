import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { MessageBox, MessageBoxesService } from 'services/message-boxes';
import { getPlatformService, type PlatformName } from 'services/platforms';
import type { OutputSettingsService } from 'services/settings/output';
import type { StreamSettingsService } from 'services/settings/streaming';
import type { WindowsService } from 'services/windows';
import { keepDisplayAwake } from 'shell/client/display-sleep';
import { describeFailure } from 'util/requests';
import { sleep } from 'util/time';
import { v4 as uuid } from 'uuid';
import { ERecordingState, EReplayBufferState } from './records';
import { canvases } from './routes';
import { createStreamError } from './stream-error';
import type { StreamInfoView } from './stream-info-view';
import { StreamOutputs } from './stream-outputs';
import { StreamTargets } from './stream-targets';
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
  readonly targets = new StreamTargets();

  /** Platforms that are switched on, but have handed out no key for the stream that runs. */
  leftOut: PlatformName[] = [];
  /** Settled when the platforms have heard of the end of the last stream. */
  platformsTold: Promise<unknown> = Promise.resolve();

  /** Of the stream that runs. */
  private platforms: PlatformName[] = [];
  /** From the question to the user until the engine's answer. */
  private pendingStart: Promise<void> | null = null;
  private resolveStartStreaming = () => {};
  private rejectStartStreaming = (_reason: Error) => {};
  private letDisplaySleep = () => {};
  /** The box that asks whether to start. */
  private startQuestion: string | null = null;

  get isStarting() {
    return this.pendingStart !== null;
  }

  /** Fulfilled once the stream is live. Who comes while a start is under way shares its outcome. */
  start(view: StreamInfoView): Promise<void> {
    if (!this.pendingStart && this.streamingService.isStreaming) return Promise.resolve();
    this.pendingStart ??= this.confirmAndStart(view).finally(() => {
      this.pendingStart = null;
    });
    return this.pendingStart;
  }

  /** False when nothing was sent yet, or the user thinks again. */
  async stop(): Promise<boolean> {
    if (this.startQuestion) {
      this.messageBoxesService.answer(this.startQuestion, 0);
      return false;
    }
    const { settings } = this.streamSettingsService;
    if (settings.warnBeforeStoppingStream) {
      const question = $t('Are you sure you want to stop streaming?');
      if (!(await this.confirm($t('End Stream'), question))) return false;
    }
    const streaming = this.streamingService;
    this.letDisplaySleep();
    this.outputs.stop();
    if (this.outputs.isDual) await sleep(dualOutputPause);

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
    // The troubleshooter asks for the stream to be stopped, and then has its settings to offer.
    if (this.windowsService.state.child.componentName !== 'Troubleshooter') {
      void this.windowsService.closeChildWindow();
    }
    return true;
  }

  onLive() {
    this.resolveStartStreaming();
  }

  onOffline() {
    this.letDisplaySleep();
    this.rejectStartStreaming(new Error('The stream stopped before it was live'));
    this.targets.forgetRelay();
    this.leftOut = [];
    const farewells = this.platforms.splice(0).map(platform => {
      const service = getPlatformService(platform);
      service.forgetStreamTarget();
      return service
        .afterStopStream?.()
        .catch(failure => console.error(`${platform} was not told: ${describeFailure(failure)}`));
    });
    this.platformsTold = Promise.all(farewells);
  }

  private async confirmAndStart(view: StreamInfoView) {
    const { settings } = this.streamSettingsService;
    // Nobody is asked in vain.
    this.requireCanvases(view);
    if (settings.warnBeforeStartingStream) {
      const question = $t('Are you sure you want to start streaming?');
      this.startQuestion = uuid();
      const isWanted = await this.confirm($t('Go Live'), question, this.startQuestion);
      this.startQuestion = null;
      if (!isWanted) return Promise.reject();
    }
    const sent = this.requireCanvases(view);
    this.aim(view);
    const live = new Promise<void>((resolve, reject) => {
      this.resolveStartStreaming = resolve;
      this.rejectStartStreaming = reject;
    });
    live.then(
      () => this.tellPlatforms(),
      (reason: Error) => console.warn(reason.message),
    );
    const streaming = this.streamingService;
    this.outputs.start(sent);
    this.letDisplaySleep = keepDisplayAwake();
    if (this.outputs.isDual) await sleep(dualOutputPause);

    if (settings.recordWhenStreaming && !streaming.isRecording) streaming.toggleRecording();
    if (
      settings.replayBufferWhileStreaming &&
      this.outputSettingsService.getSettings().replayBuffer.enabled
    ) {
      streaming.startReplayBuffer();
    }
    return live;
  }

  /** Those to send. With none it throws, and an error says why. */
  private requireCanvases({ routes }: StreamInfoView) {
    if (!this.targets.comeFromDestinations) return canvases;
    const sendable = this.targets.findSendableCanvases(routes);
    if (sendable.length > 0) return sendable;
    const error = createStreamError('UNKNOWN_ERROR', {}, $t('Missing server url or stream key'));
    if (!this.streamingService.state.info.error) this.streamingService.setError(error);
    throw error;
  }

  private aim({ routes, enabledPlatforms }: StreamInfoView) {
    const { comeFromDestinations } = this.targets;
    if (comeFromDestinations) this.targets.write(routes);
    this.leftOut = enabledPlatforms.filter(
      platform => comeFromDestinations && !getPlatformService(platform).streamTarget,
    );
    this.platforms = enabledPlatforms.filter(platform => !this.leftOut.includes(platform));
  }

  private tellPlatforms() {
    for (const platform of this.platforms) {
      getPlatformService(platform)
        .afterGoLive()
        .catch(failure =>
          console.error('Error running afterGoLive for platform', describeFailure(failure)),
        );
    }
  }

  private async confirm(action: string, message: string, id?: string) {
    const { isShown, componentName } = this.windowsService.state.child;
    const box: MessageBox = {
      ...(isShown && componentName === 'GoLiveWindow' && { windowId: 'child' }),
      type: 'warning',
      title: action,
      message,
      buttons: [$t('Cancel'), action],
      cancelId: 0,
    };
    return (await this.messageBoxesService.show(box, id)) === 1;
  }
}
