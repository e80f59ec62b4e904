import { $t } from 'services/i18n';
import { EReplayBufferState } from 'services/streaming';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { RoundButton } from './RoundButton';
import styles from './StudioFooter.module.css';

/** A buffer that runs can always be stopped, also when the settings no longer offer one. */
export function ReplayBufferButtons() {
  const { SettingsService, StreamingService } = Services;
  const status = useStoreState(() => StreamingService.state.replayBufferStatus);
  const isEnabled = useStoreState(() => Boolean(SettingsService.views.values.Output?.RecRB));

  if (status === EReplayBufferState.Offline) {
    if (!isEnabled) return null;
    return (
      <RoundButton
        icon="icon-replay-buffer"
        title={$t('Start Replay Buffer')}
        onClick={() => StreamingService.actions.startReplayBuffer()}
      />
    );
  }
  return (
    <div className={styles.pair}>
      <RoundButton
        icon="fa fa-stop"
        title={$t('Stop')}
        className="button--soft-warning"
        isBusy={status === EReplayBufferState.Stopping}
        onClick={() => StreamingService.actions.stopReplayBuffer()}
      />
      <RoundButton
        icon="icon-save"
        title={$t('Save Replay')}
        placement="right"
        isBusy={status === EReplayBufferState.Saving}
        onClick={() => {
          if (status === EReplayBufferState.Running) StreamingService.actions.saveReplay();
        }}
      />
    </div>
  );
}
