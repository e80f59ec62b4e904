import { merge } from 'rxjs';
import { getServiceInstance } from 'services/core';
import type { StreamingService } from 'services/streaming';
import type { VirtualWebcamService } from 'services/virtual-webcam';

/** A stream, a recording, the replay buffer or the virtual webcam. */
export function isOutputRunning(): boolean {
  const { isIdle, isReplayBufferActive } = getServiceInstance<StreamingService>('StreamingService');
  if (!isIdle || isReplayBufferActive) return true;
  return getServiceInstance<VirtualWebcamService>('VirtualWebcamService').state.running;
}

/** Emits when one of them starts or ends, and in between. */
export function outputChanges() {
  const { streamingStatusChange, recordingStatusChange, replayBufferStatusChange } =
    getServiceInstance<StreamingService>('StreamingService');
  const { runningChanged } = getServiceInstance<VirtualWebcamService>('VirtualWebcamService');
  return merge(
    streamingStatusChange,
    recordingStatusChange,
    replayBufferStatusChange,
    runningChanged,
  );
}
