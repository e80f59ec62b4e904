import { Button, Flex, type ModalProps } from 'antd';
import { useState } from 'react';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { AutoProgressBar } from 'views/shared/AutoProgressBar';
import { OpenModal } from 'views/shared/modals/OpenModal';
import { withinPage } from 'views/shared/modals/within-page';
import { useController } from 'views/store';
import { GetQMID } from '../highlighter/publish/GetQMID';
import styles from './RecordingHistory.module.css';
import { RecordingHistoryCtx } from './recording-history-controller';

/** Covers the page only. One with `onCancel` has a close button. */
const Panel = (props: ModalProps) => (
  <OpenModal
    centered
    footer={null}
    closable={Boolean(props.onCancel)}
    mask={{ closable: false }}
    getContainer={false}
    style={{ maxWidth: 'calc(100% - 32px)' }}
    styles={withinPage}
    {...props}
  />
);

/** The progress of an upload. The storage reports none before its first part has arrived. */
export function ExportModal() {
  const controller = useController(RecordingHistoryCtx);
  const {
    uploading,
    uploadedBytes = 0,
    totalBytes,
    isWaiting,
  } = useStoreState(() => controller.uploadInfo);
  if (!uploading) return null;
  return (
    <Panel width={300}>
      <Flex vertical gap={8}>
        <AutoProgressBar
          percent={totalBytes ? (100 * uploadedBytes) / totalBytes : 0}
          timeTarget={isWaiting ? Number.POSITIVE_INFINITY : 60_000}
        />
        {isWaiting && $t('The connection is lost. The upload goes on once it is back.')}
        <CancelButton onCancel={controller.cancelUpload} />
      </Flex>
    </Panel>
  );
}

/** The part that is on its way still goes, which can take minutes. */
function CancelButton({ onCancel }: { onCancel: () => void }) {
  const [isCanceling, setCanceling] = useState(false);
  function cancel() {
    setCanceling(true);
    onCancel();
  }
  return (
    <Button style={{ alignSelf: 'end' }} disabled={isCanceling} onClick={cancel}>
      {isCanceling ? $t('Canceling...') : $t('Cancel')}
    </Button>
  );
}

export function EditModal() {
  const { store, editOptions, uploadToStorage } = useController(RecordingHistoryCtx);
  const recording = store.useState(state => state.showEditModal && state.fileEdited);
  if (!recording) return null;
  const close = () => store.setState({ showEditModal: false, fileEdited: null });
  return (
    <Panel width={750} title={$t('Choose how to edit your recording')} onCancel={close}>
      <Flex justify="space-between" gap={8}>
        {editOptions.map(({ value, label, description, picture }) => (
          <button
            key={value}
            type="button"
            className={styles.product}
            onClick={() => {
              void uploadToStorage(recording.filename, value);
              close();
            }}
          >
            <img src={picture} alt="" width={80} height={80} />
            <strong>{label}</strong>
            {description}
          </button>
        ))}
      </Flex>
    </Panel>
  );
}

export function QMIDModal() {
  const controller = useController(RecordingHistoryCtx);
  const isWanted = controller.store.useState(state => state.showQMIDModal);
  const hasQMID = useStoreState(() => controller.hasQMID);
  if (!isWanted || hasQMID) return null;
  const close = () => controller.store.update('showQMIDModal', false);
  return (
    <Panel width={450} onCancel={close}>
      <GetQMID onLogin={close} />
    </Panel>
  );
}
