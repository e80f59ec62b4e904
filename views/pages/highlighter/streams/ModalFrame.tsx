import { Alert, Modal, type ModalProps } from 'antd';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';

/** A dialog that only a click beside it or its content closes, with the library's error on top. */
export function ModalFrame({ children, ...modal }: ModalProps) {
  const error = useStoreState(() => Services.HighlighterService.views.error);
  return (
    <Modal open centered closable={false} keyboard={false} footer={null} {...modal}>
      {error && <Alert type="error" showIcon title={error} style={{ marginBottom: 16 }} />}
      {children}
    </Modal>
  );
}

/** The user has seen it in the frame that closes. */
export function dismissShownError() {
  const { views, actions } = Services.HighlighterService;
  if (views.error) actions.dismissError();
}
