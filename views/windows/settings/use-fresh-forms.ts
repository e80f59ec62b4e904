import { useEffect } from 'react';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';

/** Reads the engine's forms at first, and again when an output locks or frees their rows. */
export function useFreshForms() {
  const { SettingsService, StreamingService, VirtualWebcamService } = Services;
  const outputs = useStoreState(() => {
    const { streamingStatus, recordingStatus, replayBufferStatus } = StreamingService.state;
    return [
      streamingStatus,
      recordingStatus,
      replayBufferStatus,
      VirtualWebcamService.state.running,
    ];
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the forms depend on the outputs
  useEffect(() => void SettingsService.actions.loadSettingsIntoStore(), [outputs]);
}
