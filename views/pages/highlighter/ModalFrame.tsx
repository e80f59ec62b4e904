import { Alert, Modal, type ModalProps } from 'antd';
import type { CSSProperties } from 'react';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { withinPage } from 'views/shared/modals/within-page';
import { isUploading } from './publish/uploads';

interface ModalFrameProps extends Pick<ModalProps, 'width' | 'style' | 'onCancel' | 'children'> {
  coversPageOnly?: boolean;
  boxStyle?: CSSProperties;
}

/** A dialog that only a click beside it or its content closes, with the library's error on top. */
export function ModalFrame({ children, coversPageOnly, boxStyle, ...modal }: ModalFrameProps) {
  const error = useStoreState(() => Services.HighlighterService.views.error);
  return (
    <Modal
      open
      centered
      closable={false}
      keyboard={false}
      footer={null}
      getContainer={coversPageOnly ? false : undefined}
      styles={{ ...(coversPageOnly && withinPage), container: boxStyle }}
      {...modal}
    >
      {error && (
        <Alert
          type="error"
          showIcon
          title={error}
          closable={{ onClose: () => Services.HighlighterService.actions.dismissError() }}
          style={{ marginBottom: children ? 16 : 0 }}
        />
      )}
      {children}
    </Modal>
  );
}

/**
 * Dismisses the error that the frame has shown. The export's dialog stays while it works, since
 * only it can cancel; any other would just lock the window.
 */
export function closeFrame(hide: () => void, shown?: string) {
  const { views, actions } = Services.HighlighterService;
  if (shown === 'export' && (views.exportInfo.exporting || isUploading())) return;
  hide();
  if (views.error) actions.dismissError();
}
