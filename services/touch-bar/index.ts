import { merge } from 'rxjs';
import type { AppService } from 'services/app';
import type { AudioService } from 'services/audio';
import { E_AUDIO_CHANNELS } from 'services/audio/records';
import { Inject, Service } from 'services/core';
import type { EditorCommandsService } from 'services/editor-commands';
import type { NavigationService } from 'services/navigation';
import type { PerformanceService } from 'services/performance';
import { EStreamQuality } from 'services/performance/performance-views';
import type { SourcesService } from 'services/sources';
import type { StreamingService } from 'services/streaming';
import { EStreamingState } from 'services/streaming/records';
import { getSharedResource } from 'services/utils/shared-resource';
import { TouchBar, type TouchBarIcon, type TouchBarItem } from 'shell/client/touch-bar';

const fullVolume = 1000;

const streamLabels = {
  [EStreamingState.Offline]: 'Go Live',
  [EStreamingState.Starting]: 'Starting...',
  [EStreamingState.Live]: 'End Stream',
  [EStreamingState.Ending]: 'Ending...',
  [EStreamingState.Reconnecting]: 'Reconnecting...',
};

const qualityIcons = {
  [EStreamQuality.GOOD]: 'stats-green',
  [EStreamQuality.FAIR]: 'stats-yellow',
  [EStreamQuality.POOR]: 'stats-red',
};

const getIcon = (name: string) => ({ path: getSharedResource(`touchbar-icons/${name}.png`) });

const getMicrophoneIcon = (isMuted: boolean): TouchBarIcon => ({
  name: isMuted ? 'NSTouchBarAudioInputMuteTemplate' : 'NSTouchBarAudioInputTemplate',
  shift: [0, 0, 1],
});

const getStreamLook = (status: EStreamingState) => ({
  label: streamLabels[status],
  backgroundColor: status === EStreamingState.Offline ? '#80F5D2' : '#F85640',
});

/** Quick controls above the keyboard of a Mac. It is started on that system only. */
export class TouchBarService extends Service {
  @Inject() private appService!: AppService;
  @Inject() private audioService!: AudioService;
  @Inject() private editorCommandsService!: EditorCommandsService;
  @Inject() private navigationService!: NavigationService;
  @Inject() private performanceService!: PerformanceService;
  @Inject() private sourcesService!: SourcesService;
  @Inject() private streamingService!: StreamingService;

  private bar!: TouchBar;

  override init() {
    this.bar = new TouchBar();
    const items = [
      this.createPerformancePopover(),
      this.createMicrophonePopover(),
      this.bar.createItem({ type: 'button', icon: getIcon('undo') }, () =>
        this.editorCommandsService.undo(),
      ),
      this.bar.createItem({ type: 'button', icon: getIcon('redo') }, () =>
        this.editorCommandsService.redo(),
      ),
      this.createGoLiveButton(),
      this.createLiveTimer(),
    ];
    this.chooseBar(items);
    merge(this.navigationService.navigated, this.appService.loadingChanged).subscribe(() =>
      this.chooseBar(items),
    );
  }

  private chooseBar(items: TouchBarItem[]) {
    const isBlank =
      this.appService.state.loading || this.navigationService.state.currentPage === 'Onboarding';
    for (const windowId of ['main', 'child']) this.bar.show(windowId, isBlank ? [] : items);
  }

  private createGoLiveButton() {
    const { bar, streamingService } = this;
    const look = getStreamLook(streamingService.state.streamingStatus);
    const button = bar.createItem({ type: 'button', ...look }, () => {
      streamingService
        .toggleStreaming()
        .catch(error => console.error('Going live has failed', error));
    });
    streamingService.streamingStatusChange.subscribe(status =>
      bar.change(button, getStreamLook(status)),
    );
    return button;
  }

  private createLiveTimer() {
    const { bar, streamingService } = this;
    const timer = bar.createItem({ type: 'label', label: '' });
    setInterval(() => {
      const isLive = streamingService.state.streamingStatus === EStreamingState.Live;
      bar.change(timer, {
        label: isLive ? streamingService.formattedDurationInCurrentStreamingState : '',
      });
    }, 500);
    return timer;
  }

  private get microphone() {
    const source = this.sourcesService.views.getSourceByChannel(E_AUDIO_CHANNELS.INPUT_1);
    return source && this.audioService.views.getSource(source.sourceId);
  }

  /** Its controls work through commands, so that they can be undone. */
  private createMicrophonePopover() {
    const { bar, editorCommandsService: commands, sourcesService } = this;
    const volume = bar.createItem(
      { type: 'slider', label: 'Mic/Aux', value: 0, range: [0, fullVolume] },
      value => {
        const { microphone } = this;
        if (microphone)
          commands.executeCommand('SetDeflectionCommand', microphone.sourceId, value / fullVolume);
      },
    );
    const mute = bar.createItem({ type: 'button', icon: getMicrophoneIcon(true) }, () => {
      const { microphone } = this;
      if (microphone)
        commands.executeCommand('MuteSourceCommand', microphone.sourceId, !microphone.muted);
    });
    const showValues = () => {
      const { microphone } = this;
      if (!microphone) return;
      bar.change(volume, {
        label: microphone.name,
        value: microphone.fader.deflection * fullVolume,
      });
      bar.change(mute, { icon: getMicrophoneIcon(microphone.muted) });
    };
    showValues();
    merge(
      sourcesService.sourceAdded,
      sourcesService.sourceUpdated,
      this.audioService.audioSourceUpdated,
    ).subscribe(showValues);
    return bar.createItem({
      type: 'popover',
      icon: getMicrophoneIcon(false),
      items: [volume, mute],
    });
  }

  private readFigures() {
    const { CPU, frameRate, numberDroppedFrames, streamingBandwidth } =
      this.performanceService.state;
    return [
      `CPU: ${CPU.toFixed(1)}%`,
      `FPS: ${frameRate.toFixed(2)}`,
      `Dropped Frames: ${Math.round(numberDroppedFrames)}`,
      `Bitrate: ${Math.round(streamingBandwidth)} kbps`,
    ];
  }

  private createPerformancePopover() {
    const { bar } = this;
    const labels = this.readFigures().map(() => bar.createItem({ type: 'label', label: '' }));
    const items = labels.flatMap(label => [bar.createItem({ type: 'spacer' }), label]).slice(1);
    const popover = bar.createItem({ type: 'popover', icon: getIcon('stats-green'), items });
    setInterval(() => {
      bar.change(popover, {
        icon: getIcon(qualityIcons[this.performanceService.views.streamQuality]),
      });
      for (const [index, label] of this.readFigures().entries())
        bar.change(labels[index], { label });
    }, 2000);
    return popover;
  }
}
