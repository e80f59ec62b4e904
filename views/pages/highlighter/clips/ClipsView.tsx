import { useEffect, useState } from 'react';
import { EHighlighterView } from 'services/highlighter/models';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { useOptimizedHover } from '../ai-selection/use-optimized-hover';
import { EditingControls } from '../editing/EditingControls';
import type { EmitSetView } from '../view-request';
import { AddClip, addDroppedClips } from './AddClip';
import { AiSelection } from './AiSelection';
import { ClipGrid } from './ClipGrid';
import styles from './ClipsView.module.css';
import { ClipsViewModal, type ModalRequest } from './ClipsViewModal';
import { FeedbackButton } from './feedback';
import { PreviewExportButton } from './PreviewExportButton';
import { useClipList, useClipLoading } from './use-clip-list';

interface ClipsViewProps {
  /** Of a highlighted stream; without one, all clips are shown. Another stream needs a new view. */
  id?: string;
  streamTitle?: string;
  emitSetView: EmitSetView;
}

/** The clips that a reel is made of, beside what else it gets. */
export function ClipsView({ id: streamId, streamTitle, emitSetView }: ClipsViewProps) {
  const { paths, unreadable, setClipOrder, deleteClips } = useClipList(streamId);
  const isLoading = useClipLoading(streamId);
  const hoverArea = useOptimizedHover();
  const [modal, setModal] = useState<ModalRequest | null>(null);
  useEffect(() => {
    Services.UsageStatisticsService.actions.recordFeatureUsage('Highlighter');
  }, []);

  const goBack = () =>
    emitSetView({ view: streamId ? EHighlighterView.STREAM : EHighlighterView.SETTINGS });

  function drawBody() {
    if (paths.length + unreadable.length === 0) {
      return (
        <div className={styles.notice}>
          <h2>{$t('No clips found')}</h2>
          <AddClip streamId={streamId} />
        </div>
      );
    }
    if (isLoading) return <ClipsLoadingView streamId={streamId} />;
    return (
      <>
        <div className={styles.controls}>
          <AddClip streamId={streamId} />
          {streamId && <AiSelection streamId={streamId} />}
        </div>
        <ClipGrid {...{ paths, unreadable, streamId, setModal }} onReorder={setClipOrder} />
      </>
    );
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys have "Add Clip"
    <div ref={hoverArea} className={styles.root} onDrop={event => addDroppedClips(event, streamId)}>
      <div className={styles.column}>
        <header className={styles.header}>
          <h1 className={styles.title}>
            <button type="button" onClick={goBack}>
              <i className="icon-back" role="img" aria-label={$t('Back')} />
              <span>{streamTitle || $t('All highlight clips')}</span>
            </button>
          </h1>
          <div className={styles.actions}>
            <FeedbackButton />
            <PreviewExportButton streamId={streamId} setModal={setModal} />
          </div>
        </header>
        {drawBody()}
      </div>
      <EditingControls />
      <ClipsViewModal {...{ streamId, modal, setModal }} deleteClip={deleteClips} />
    </div>
  );
}

function ClipsLoadingView({ streamId }: { streamId?: string }) {
  const progress = useStoreState(() => {
    const clips = Services.HighlighterService.views.getClips(streamId);
    return `${clips.filter(clip => clip.loaded).length}/${clips.length} Clips`;
  });
  return (
    <div className={styles.notice} role="status">
      <h2>{$t('Loading')}</h2>
      {progress}
    </div>
  );
}
