import { withinPage } from 'views/shared/modals/within-page';
import { recordDetectorEvent } from '../streams/detection';
import { dismissShownError, ModalFrame } from '../streams/ModalFrame';
import { ImportStreamModal, type ImportStreamModalProps } from './ImportStreamModal';

export type ImportRequest = Omit<ImportStreamModalProps, 'close'>;

const frameless = {
  padding: 0,
  background: 'none',
  boxShadow: 'none',
  pointerEvents: 'none',
} as const;

/** Covers the page only. */
export function ImportFrame({ request, onClose }: { request: ImportRequest; onClose: () => void }) {
  const { openedFrom, streamInfo } = request;
  function close() {
    onClose();
    dismissShownError();
  }
  function cancel() {
    recordDetectorEvent({ type: 'DetectionModalCanceled', openedFrom, streamId: streamInfo?.id });
    close();
  }
  return (
    <ModalFrame
      width="fit-content"
      getContainer={false}
      style={{ maxWidth: 'none' }}
      styles={{ ...withinPage, container: frameless }}
      onCancel={cancel}
    >
      <ImportStreamModal key={streamInfo?.id} {...request} close={close} />
    </ModalFrame>
  );
}
