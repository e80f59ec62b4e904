import { Alert, type ModalProps } from 'antd';
import type { CSSProperties, RefObject } from 'react';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { OpenModal } from 'views/shared/modals/OpenModal';
import { withinPage } from 'views/shared/modals/within-page';
import { isUploading } from './publish/uploads';

interface ModalFrameProps extends Pick<ModalProps, 'width' | 'style' | 'onCancel' | 'children'> {
  /** The page, for a dialog that is opened deep inside it. */
  page?: RefObject<HTMLElement | null>;
  boxStyle?: CSSProperties;
}

/**
 * A dialog that only a click beside it or its content closes, with the library's error on top. It
 * covers the page only: an export can take long, and a stream may have to be ended meanwhile.
 */
export function ModalFrame({ children, page, boxStyle, ...modal }: ModalFrameProps) {
  const error = useStoreState(() => Services.HighlighterService.views.error);
  return (
    <OpenModal
      centered
      closable={false}
      keyboard={false}
      footer={null}
      getContainer={page ? () => page.current! : false}
      styles={{ ...withinPage, container: boxStyle }}
      style={{ maxWidth: 'calc(100% - 32px)', marginBlock: 16 }}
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
    </OpenModal>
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
