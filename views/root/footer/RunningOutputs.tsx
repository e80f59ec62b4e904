import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { hasFooter } from './has-footer';
import { RecordingButton } from './RecordingButton';
import { ReplayBufferButtons } from './ReplayBufferButtons';
import StartStreamingButton from './StartStreamingButton';
import styles from './StudioFooter.module.css';

/** What ends the outputs that run, for the title bar, while there is no footer. */
export function RunningOutputs() {
  const { AppService, NavigationService, StreamingService } = Services;
  const { currentPage } = useRealmObject(NavigationService.state);
  const { isLoading, isOnAir, isRecording, isReplayBufferActive } = useStoreState(() => {
    const { views } = StreamingService;
    return {
      isLoading: AppService.state.loading,
      isOnAir: views.isStreaming || views.isGoingLive,
      isRecording: views.isRecording,
      isReplayBufferActive: views.isReplayBufferActive,
    };
  });
  if (hasFooter(currentPage, isLoading)) return null;
  return (
    <div className={styles.running}>
      {isRecording && <RecordingButton />}
      {isReplayBufferActive && <ReplayBufferButtons />}
      {isOnAir && <StartStreamingButton />}
    </div>
  );
}
