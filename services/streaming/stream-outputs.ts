import { NodeObs, type OutputSignalInfo } from 'obs-api';
import { filter, first } from 'rxjs';
import { EOBSOutputSignal, EOBSOutputType, Inject } from 'services/core';
import type { VideoSettingsService } from 'services/video-settings';
import type { StreamingService } from './streaming-service';

/** The engine's streams as one. In dual output the vertical stream follows the horizontal one. */
export class StreamOutputs {
  @Inject() private streamingService!: StreamingService;
  @Inject() private videoSettingsService!: VideoSettingsService;

  start() {
    const { contexts } = this.videoSettingsService;
    NodeObs.OBS_service_setVideoInfo(contexts.horizontal, 'horizontal');
    if (!this.areTwo) return NodeObs.OBS_service_startStreaming();

    NodeObs.OBS_service_setVideoInfo(contexts.vertical, 'vertical');
    this.afterHorizontal(EOBSOutputSignal.Start, ({ signal, code }) => {
      if (code) this.stopAtOnce();
      else if (signal === EOBSOutputSignal.Start) NodeObs.OBS_service_startStreaming('vertical');
    });
    NodeObs.OBS_service_startStreaming('horizontal');
  }

  /** What a delay holds back is still sent. */
  stop() {
    if (!this.areTwo) return NodeObs.OBS_service_stopStreaming(false);
    this.afterHorizontal(EOBSOutputSignal.Deactivate, () =>
      NodeObs.OBS_service_stopStreaming(false, 'vertical'),
    );
    NodeObs.OBS_service_stopStreaming(false, 'horizontal');
  }

  stopAtOnce() {
    if (!this.areTwo) return NodeObs.OBS_service_stopStreaming(true);
    NodeObs.OBS_service_stopStreaming(true, 'horizontal');
    NodeObs.OBS_service_stopStreaming(true, 'vertical');
  }

  private get areTwo() {
    return this.streamingService.views.isDualOutputMode;
  }

  /** Runs once, also when the stream fails or ends instead: the next stream must not set it off. */
  private afterHorizontal(awaited: EOBSOutputSignal, run: (info: OutputSignalInfo) => void) {
    this.streamingService.signalInfoChanged
      .pipe(
        filter(({ type, service }) => type === EOBSOutputType.Streaming && service === 'default'),
        first(
          ({ signal, code }) => signal === awaited || signal === EOBSOutputSignal.Stop || !!code,
        ),
      )
      .subscribe(run);
  }
}
