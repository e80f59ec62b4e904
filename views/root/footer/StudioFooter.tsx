import { Button } from 'antd';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { confirmAsync } from 'views/shared/modals';
import PerformanceMetrics from 'views/shared/PerformanceMetrics';
import NotificationsArea from './NotificationsArea';
import { PerformanceButton } from './PerformanceButton';
import { RecordingButton } from './RecordingButton';
import { ReplayBufferButtons } from './ReplayBufferButtons';
import { RoundButton } from './RoundButton';
import StartStreamingButton from './StartStreamingButton';
import styles from './StudioFooter.module.css';
import TestWidgets from './TestWidgets';

async function offerStreaming() {
  const isConfirmed = await confirmAsync({
    title: $t('Enable Live Streaming?'),
    content: (
      <p>
        {$t(
          'Quillmarch is currently in recording mode, which hides live streaming features. Would you like to enable live streaming features? You can disable them again in General settings.',
        )}
      </p>
    ),
    okText: $t('Enable Streaming'),
  });
  if (isConfirmed) Services.RecordingModeService.actions.setRecordingMode(false);
}

/** The bar at the bottom of the main window: how the studio does, and the buttons of its outputs. */
export default function StudioFooterComponent() {
  const { NavigationService, RecordingModeService, StreamingService, UserService } = Services;
  const { isLoggedIn, isRecordingMode, isOnAir, canSchedule } = useStoreState(() => ({
    isLoggedIn: UserService.views.isLoggedIn,
    isRecordingMode: RecordingModeService.views.isRecordingModeEnabled,
    isOnAir: StreamingService.views.isStreaming || StreamingService.views.isGoingLive,
    canSchedule: StreamingService.views.supports('stream-schedule'),
  }));

  return (
    <footer className={styles.footer}>
      <div className={styles.left}>
        <PerformanceButton />
        <PerformanceMetrics mode="limited" className={styles.metrics} />
        <NotificationsArea />
      </div>
      <div className={styles.right}>
        {isLoggedIn && <TestWidgets />}
        {isRecordingMode ? (
          <Button type="text" onClick={offerStreaming}>
            {$t('Looking to stream?')}
          </Button>
        ) : (
          <RecordingButton />
        )}
        <ReplayBufferButtons />
        {canSchedule && !isRecordingMode && (
          <RoundButton
            icon="icon-date"
            title={$t('Schedule Stream')}
            onClick={() => NavigationService.actions.navigate('StreamScheduler')}
          />
        )}
        {/* The mode hides how to start a stream, never how to end one. */}
        {(!isRecordingMode || isOnAir) && <StartStreamingButton />}
        {isRecordingMode && <RecordingButton />}
      </div>
    </footer>
  );
}
