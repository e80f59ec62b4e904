import { closeFrame, ModalFrame } from '../ModalFrame';
import { recordDetectorEvent } from '../streams/detection';
import { ImportStreamModal, type ImportStreamModalProps } from './ImportStreamModal';

export type ImportRequest = Omit<ImportStreamModalProps, 'close'>;

const frameless = {
  padding: 0,
  background: 'none',
  boxShadow: 'none',
  pointerEvents: 'none',
} as const;

export function ImportFrame({ request, onClose }: { request: ImportRequest; onClose: () => void }) {
  const { openedFrom, streamInfo } = request;
  const close = () => closeFrame(onClose);
  function cancel() {
    recordDetectorEvent({ type: 'DetectionModalCanceled', openedFrom, streamId: streamInfo?.id });
    close();
  }
  return (
    <ModalFrame
      width="fit-content"
      style={{ maxWidth: 'none' }}
      boxStyle={frameless}
      onCancel={cancel}
    >
      <ImportStreamModal key={streamInfo?.id} {...request} close={close} />
    </ModalFrame>
  );
}
