import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { ExportModalProvider } from '../export/ExportModal';
import { closeFrame, ModalFrame } from '../ModalFrame';
import { ExportMarkersModal } from '../markers/ExportMarkersModal';
import { PreviewModal } from '../preview/PreviewModal';
import { ClipTrimmer } from '../trim/ClipTrimmer';
import { RemoveModal } from './RemoveModal';

export type ModalRequest =
  | { modal: 'trim' | 'remove'; clipId: string }
  | { modal: 'preview' | 'export' | 'exportMarkers'; clipId?: undefined };

interface ClipsViewModalProps {
  streamId?: string;
  modal: ModalRequest | null;
  setModal: (request: ModalRequest | null) => void;
  deleteClip: (paths: string[]) => void;
}

const widths = {
  trim: 'max(60%, 480px)',
  preview: 700,
  export: 'fit-content',
  remove: 280,
  exportMarkers: 'fit-content',
};

/** The dialogs of the clips, and the library's error. They cover the page only. */
export function ClipsViewModal({ streamId, modal, setModal, deleteClip }: ClipsViewModalProps) {
  const { HighlighterService } = Services;
  const error = useStoreState(() => HighlighterService.views.error);
  if (!modal && !error) return null;

  const close = () => closeFrame(() => setModal(null), modal?.modal);

  function drawContent(request: ModalRequest) {
    const clip = request.clipId && HighlighterService.views.clipsDictionary[request.clipId];
    switch (request.modal) {
      case 'trim':
        return clip && <ClipTrimmer clip={clip} streamId={streamId} />;
      case 'remove':
        return clip && <RemoveModal {...{ clip, streamId, close, deleteClip }} />;
      case 'preview':
        return <PreviewModal streamId={streamId} emitSetShowModal={modal => setModal({ modal })} />;
      case 'export':
        return <ExportModalProvider streamId={streamId} close={close} />;
      case 'exportMarkers':
        return streamId && <ExportMarkersModal streamId={streamId} close={close} />;
    }
  }

  return (
    <ModalFrame width={modal ? widths[modal.modal] : widths.preview} onCancel={close}>
      {modal && drawContent(modal)}
    </ModalFrame>
  );
}
