import { map, merge } from 'rxjs';
import { Inject } from 'services/core';
import { withoutSecrets } from 'services/secrets/hide-in-log';
import type { StreamingService } from 'services/streaming';
import { warnOfFailure } from 'util/requests';
import { disturbing } from '../app-limits';
import { apiEvent, apiMethod, EApiPermissions, Module } from '../module';

/** An address can hold a login or a key too. */
function leaveOutSecrets(name: string, value: unknown) {
  if (/(streamKey|password)$/i.test(name)) return undefined;
  return typeof value === 'string' && /url$/i.test(name) ? withoutSecrets(value) : value;
}

export class StreamingRecordingModule extends Module {
  readonly moduleName = 'StreamingRecording';
  readonly permissions = [EApiPermissions.Streaming];

  @Inject() private streamingService!: StreamingService;

  @apiEvent() readonly outputStateChanged = merge(
    this.streamingService.streamingStatusChange,
    this.streamingService.recordingStatusChange,
  ).pipe(map(() => this.getOutputState()));

  @apiEvent() readonly streamInfoChanged = this.streamingService.streamInfoChanged.pipe(
    map(() => this.getStreamInfo()),
  );

  @apiMethod()
  getOutputState(): StreamingService['state'] {
    return JSON.parse(JSON.stringify(this.streamingService.state, leaveOutSecrets));
  }

  @apiMethod()
  getStreamInfo() {
    const { commonFields, game, viewerCount } = this.streamingService.views;
    return { title: commonFields.title, game, viewerCount };
  }

  @apiMethod(disturbing)
  startStreaming() {
    this.streamingService
      .goLive()
      .catch(failure => warnOfFailure('An app could not start the stream', failure));
  }

  @apiMethod(disturbing)
  stopStreaming() {
    this.streamingService
      .stopStreaming()
      .catch(failure => warnOfFailure('An app could not stop the stream', failure));
  }
}
