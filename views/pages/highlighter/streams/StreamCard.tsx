import { type RefObject, useState } from 'react';
import {
  EAiDetectionState,
  EHighlighterView,
  type HighlightedStream,
} from 'services/highlighter/models';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { FeedbackButton, hasFeedbackForm, openFeedbackForm } from '../clips/feedback';
import type { EmitSetView } from '../view-request';
import { ActionBar } from './ActionBar';
import { RotatedClips, StreamCardInfo, Thumbnail } from './CardParts';
import { isDetecting } from './detection';
import styles from './StreamCard.module.css';
import { type CardModal, StreamCardModal } from './StreamCardModal';

const loadFailures = {
  export: 'Error loading clips for export',
  preview: 'Error loading clips for preview export',
};

function TitleAndDate({ stream, onOpen }: { stream: HighlightedStream; onOpen?: () => void }) {
  return (
    <div className={styles.titleAndDate}>
      <h3>
        {onOpen ? (
          <button type="button" className={styles.opener} onClick={onOpen}>
            {stream.title}
          </button>
        ) : (
          stream.title
        )}
      </h3>
      {new Date(stream.date).toDateString()}
    </div>
  );
}

function NothingFound(props: { stream: HighlightedStream; onShowDetails: () => void }) {
  return (
    <>
      <div className={styles.requirements}>
        <h2>{$t('No clips found')}</h2>
        {$t('Please make sure all the requirements are met:')}
        <ul>
          <li>{$t('Game is supported')}</li>
          <li>{$t('Game language is English')}</li>
          <li>{$t('Map and Stats area is fully visible')}</li>
          <li>{$t('Game is fullscreen in your stream')}</li>
          <li>{$t('Game mode is supported')}</li>
        </ul>
        <button type="button" className="link" onClick={props.onShowDetails}>
          {$t('Show details')}
        </button>
        {hasFeedbackForm() && (
          <>
            <p>{$t('All requirements met but no luck?')}</p>
            <button type="button" className="link" onClick={openFeedbackForm}>
              {$t('Take a screenshot of your stream and share it here')}
            </button>
          </>
        )}
      </div>
      <div className={styles.info}>
        <div className={styles.titleRow}>
          <TitleAndDate stream={props.stream} />
          <FeedbackButton />
        </div>
      </div>
    </>
  );
}

interface StreamCardProps {
  streamId: string;
  /** What the card's dialogs cover. */
  page: RefObject<HTMLElement | null>;
  emitSetView: EmitSetView;
}

/** One recording: how far the detector is with it, and what it has found. */
export function StreamCard({ streamId, page, emitSetView }: StreamCardProps) {
  const { HighlighterService } = Services;
  const { stream, clips, game } = useStoreState(() => ({
    stream: HighlighterService.views.highlightedStreamsDictionary[streamId],
    clips: HighlighterService.views.getClips(streamId),
    game: HighlighterService.views.getGameByStreamId(streamId),
  }));
  const [modal, setModal] = useState<CardModal | null>(null);
  const [isLoading, setLoading] = useState(false);
  if (!stream) return null;

  async function loadAndShow(wanted: 'export' | 'preview') {
    setLoading(true);
    try {
      await HighlighterService.actions.return.loadClips(streamId);
      setModal(wanted);
    } catch (error) {
      console.error(loadFailures[wanted], error);
    } finally {
      setLoading(false);
    }
  }

  function askToDelete() {
    if (isDetecting(stream)) HighlighterService.actions.cancelHighlightGeneration(streamId);
    setModal('remove');
  }

  const openClips = () => emitSetView({ view: EHighlighterView.CLIPS, id: streamId });
  const isFinished = stream.state.type === EAiDetectionState.FINISHED;
  const shared = { stream, clips, isLoading };
  return (
    <>
      <article className={styles.card} aria-label={stream.title}>
        {isFinished && clips.length === 0 ? (
          <NothingFound stream={stream} onShowDetails={() => setModal('requirements')} />
        ) : (
          <>
            <Thumbnail {...shared} onPreview={() => loadAndShow('preview')} />
            <div className={styles.info}>
              <div className={styles.titleRow}>
                <TitleAndDate
                  stream={stream}
                  onOpen={isDetecting(stream) ? undefined : openClips}
                />
                <RotatedClips clips={clips} />
              </div>
              <div className={styles.events}>
                {isFinished && <StreamCardInfo clips={clips} game={game} />}
                {stream.state.reason && (
                  <span className={styles.reason} title={stream.state.reason}>
                    {stream.state.reason}
                  </span>
                )}
              </div>
              <ActionBar
                {...shared}
                onEdit={openClips}
                onExport={() => loadAndShow('export')}
                onFeedback={() => setModal('feedback')}
              />
            </div>
          </>
        )}
        <button
          type="button"
          className={styles.delete}
          aria-label={$t('Delete')}
          onClick={askToDelete}
        >
          <i className="icon-trash" aria-hidden />
        </button>
      </article>
      {modal && (
        <StreamCardModal
          key={modal}
          {...{ streamId, modal, game, page }}
          onClose={() => setModal(null)}
        />
      )}
    </>
  );
}
