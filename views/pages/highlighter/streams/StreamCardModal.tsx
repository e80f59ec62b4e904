import { Button, Flex } from 'antd';
import { type RefObject, useState } from 'react';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { TextAreaInput } from 'views/shared/inputs';
import { DeletedFiles } from '../clips/DeletedFiles';
import { ExportModalProvider } from '../export/ExportModal';
import { EducationCarousel } from '../games/EducationCarousel';
import { closeFrame, ModalFrame } from '../ModalFrame';
import { PreviewModal } from '../preview/PreviewModal';
import { recordDetectorEvent } from './detection';

const widths = {
  preview: 700,
  export: 'fit-content',
  remove: 400,
  requirements: 'fit-content',
  feedback: 700,
};

export type CardModal = keyof typeof widths;

interface ContentProps {
  streamId: string;
  close: () => void;
}

function RemoveStream({ streamId, close }: ContentProps) {
  const clips = useStoreState(() => Services.HighlighterService.views.getClips(streamId));
  function remove() {
    Services.HighlighterService.actions.removeStream(streamId);
    close();
  }
  return (
    <>
      <h2>{$t('Delete highlighted stream?')}</h2>
      <p>
        {$t(
          'Are you sure you want to delete this stream and all its associated clips? This action cannot be undone.',
        )}
      </p>
      {clips.length > 0 && <DeletedFiles clips={clips} streamId={streamId} />}
      <Flex justify="end" gap={8} style={{ marginTop: 16 }}>
        <Button onClick={close}>{$t('Cancel')}</Button>
        <Button type="primary" danger onClick={remove}>
          {$t('Delete')}
        </Button>
      </Flex>
    </>
  );
}

function Feedback({ streamId, game, close }: ContentProps & { game: string }) {
  const [feedback, setFeedback] = useState('');
  function submit() {
    const clips = Services.HighlighterService.views.getClips(streamId).length;
    recordDetectorEvent({ type: 'ThumbsDownFeedback', streamId, game, clips, feedback });
    close();
  }
  return (
    <Flex vertical gap={32}>
      <TextAreaInput
        nowrap
        autoFocus
        showCount
        uncontrolled={false}
        rows={4}
        maxLength={140}
        placeholder={$t('Highlights not working? Let us know how we can improve.')}
        value={feedback}
        onChange={setFeedback}
      />
      <Button type="primary" disabled={!feedback} style={{ alignSelf: 'end' }} onClick={submit}>
        {$t('Submit')}
      </Button>
    </Flex>
  );
}

interface StreamCardModalProps {
  streamId: string;
  /** The first that is shown: the preview can lead on to the export. */
  modal: CardModal;
  game: string;
  page: RefObject<HTMLElement | null>;
  onClose: () => void;
}

export function StreamCardModal({ streamId, modal, game, page, onClose }: StreamCardModalProps) {
  const [shown, show] = useState(modal);
  const close = () => closeFrame(onClose, shown);
  const content = { streamId, close };
  return (
    <ModalFrame page={page} width={widths[shown]} onCancel={close}>
      {shown === 'export' && <ExportModalProvider {...content} />}
      {shown === 'preview' && <PreviewModal streamId={streamId} emitSetShowModal={show} />}
      {shown === 'remove' && <RemoveStream {...content} />}
      {shown === 'feedback' && <Feedback {...content} game={game} />}
      {shown === 'requirements' && <EducationCarousel game={game} />}
    </ModalFrame>
  );
}
