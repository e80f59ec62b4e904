import cx from 'classnames';
import { $t } from 'services/i18n';
import { ERecordingState } from 'services/streaming';
import { doubleClickTime, useDebounce, useElapsedTime } from 'views/hooks/timing';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { RoundButton } from './RoundButton';
import styles from './StudioFooter.module.css';

const askForTime = () => Services.StreamingService.actions.return.getTimeInState('recording');

function RecordingTimer() {
  const text = useElapsedTime(askForTime, 1000);
  return (
    <span role="timer" className={styles.recordTime}>
      {text}
    </span>
  );
}

export function RecordingButton() {
  const { StreamingService } = Services;
  const status = useStoreState(() => StreamingService.state.recordingStatus);
  // A double click must not start a recording and stop it again.
  const toggle = useDebounce(doubleClickTime, () => StreamingService.actions.toggleRecording());
  const isRecording = status !== ERecordingState.Offline;
  return (
    <>
      {/* Each status counts from its own start, and the timer keeps step with it. */}
      {isRecording && <RecordingTimer key={status} />}
      <RoundButton
        title={isRecording ? $t('Stop Recording') : $t('Start Recording')}
        placement="top"
        isBusy={status === ERecordingState.Stopping}
        className={cx('button--record', styles.recordButton, { [styles.recording]: isRecording })}
        onClick={toggle}
      >
        REC
      </RoundButton>
    </>
  );
}
