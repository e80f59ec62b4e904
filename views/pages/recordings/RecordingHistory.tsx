import cx from 'classnames';
import { $t } from 'services/i18n';
import type { RecordingEntry } from 'services/recording-mode';
import { useRenderInterval } from 'views/hooks/timing';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { ButtonTooltip } from 'views/shared/ButtonTooltip';
import { Scrollable } from 'views/shared/Scrollable';
import { Translate } from 'views/shared/Translate';
import { useController, useOnCreate } from 'views/store';
import { EditModal, ExportModal, QMIDModal } from './Panels';
import styles from './RecordingHistory.module.css';
import { RecordingHistoryController, RecordingHistoryCtx } from './recording-history-controller';

function UploadActions({ recording }: { recording: RecordingEntry }) {
  const controller = useController(RecordingHistoryCtx);
  const { options, isDetecting } = useStoreState(() => ({
    options: controller.uploadOptions,
    isDetecting: controller.aiDetectionInProgress,
  }));
  return (
    <div className={styles.actions}>
      {options.map(({ value, label, icon }) => (
        <button
          key={value}
          type="button"
          className={cx({ [styles.edit]: value === 'edit' })}
          aria-label={label || $t('Remove')}
          aria-disabled={value === 'highlighter' && isDetecting}
          onClick={() => controller.handleSelect(recording, value)}
        >
          <i className={icon} aria-hidden />
          {label}
        </button>
      ))}
    </div>
  );
}

function RecordingHistory() {
  const controller = useController(RecordingHistoryCtx);
  const recordings = useStoreState(() => controller.recordings);
  // So that none stays "10 seconds ago".
  useRenderInterval(() => {}, 10_000);
  return (
    <div className={styles.page}>
      <h1>{$t('Recordings')}</h1>
      <p>
        {$t(
          'Record your screen with Quillmarch Rirevur. Once recording is complete, it will be displayed here. Access your files or edit further with Quillmarch tools.',
        )}
      </p>
      <p>
        <Translate
          message={$t(
            '<color>Pro tip:</color> set Markers in Hotkeys settings to timestamp your recordings. <link>Set up here</link>',
          )}
        >
          <span slot="color" className={styles.tip} />
          <button
            slot="link"
            type="button"
            className={cx('link', styles.tipLink)}
            onClick={() => Services.SettingsService.actions.showSettings('Hotkeys')}
          />
        </Translate>
      </p>
      <Scrollable className={styles.list}>
        {recordings.length === 0 && <p className={styles.empty}>{$t('No recordings yet')}</p>}
        <ul>
          {recordings.map(recording => (
            <li key={recording.timestamp} className={styles.recording}>
              <time dateTime={recording.timestamp}>
                {controller.formattedTimestamp(recording.timestamp)}
              </time>
              <ButtonTooltip title={$t('Show in folder')}>
                <button
                  type="button"
                  className={styles.filename}
                  onClick={() => controller.showFile(recording.filename)}
                >
                  <bdi dir="ltr">{recording.filename}</bdi>
                </button>
              </ButtonTooltip>
              <UploadActions recording={recording} />
            </li>
          ))}
        </ul>
      </Scrollable>
      <ExportModal />
      <EditModal />
      <QMIDModal />
    </div>
  );
}

/** The recent recordings, and the places where each can be sent. */
export default function RecordingHistoryPage() {
  const controller = useOnCreate(() => new RecordingHistoryController());
  return (
    <RecordingHistoryCtx value={controller}>
      <RecordingHistory />
    </RecordingHistoryCtx>
  );
}
