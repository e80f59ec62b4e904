import { Button } from 'antd';
import { type CSSProperties, useState } from 'react';
import { EAiDetectionState, type HighlightedStream } from 'services/highlighter/models';
import { $t } from 'services/i18n';
import { Services } from 'views/services';
import type { CardPartProps } from './CardParts';
import { isDetecting, recordDetectorEvent } from './detection';
import styles from './StreamCard.module.css';

interface ActionBarProps extends CardPartProps {
  onEdit: () => void;
  onExport: () => void;
  onFeedback: () => void;
}

const icon = (name: string) => <i className={name} aria-hidden />;

function DetectionProgress({ stream: { id, state } }: { stream: HighlightedStream }) {
  const percent = Math.floor(state.progress);
  return (
    <div className={styles.progress} style={{ '--detected': `${percent}%` } as CSSProperties}>
      <div
        role="progressbar"
        aria-label={$t('Searching for highlights...')}
        aria-valuenow={percent}
      >
        <span>{$t('Searching for highlights...')}</span>
        <span>{percent}%</span>
      </div>
      <button
        type="button"
        aria-label={$t('Cancel')}
        onClick={() => Services.HighlighterService.actions.cancelHighlightGeneration(id)}
      >
        {icon('icon-close')}
      </button>
    </div>
  );
}

function WithoutClips({ stream, onEdit }: Pick<ActionBarProps, 'stream' | 'onEdit'>) {
  const isCancelled = stream.state.type === EAiDetectionState.CANCELED_BY_USER;
  const restart = () => Services.HighlighterService.actions.restartAiDetection(stream.path, stream);
  return (
    <div className={styles.buttons}>
      <span>
        {isCancelled && $t('Highlights cancelled')}
        {stream.state.type === EAiDetectionState.ERROR && $t('Highlights failed')}
      </span>
      <Button size="large" onClick={isCancelled ? restart : onEdit}>
        {isCancelled ? $t('Restart') : $t('Add Clips')}
      </Button>
    </div>
  );
}

/** The bottom of a card: the detector's progress, or what can be done with its result. */
export function ActionBar({ stream, clips, isLoading, ...on }: ActionBarProps) {
  const [isRated, setRated] = useState(false);
  if (isDetecting(stream)) return <DetectionProgress stream={stream} />;
  if (clips.length === 0) return <WithoutClips stream={stream} onEdit={on.onEdit} />;

  function rateDown() {
    setRated(true);
    Services.HighlighterService.actions.updateStream({ ...stream, feedbackLeft: true });
    const { id: streamId, game } = stream;
    recordDetectorEvent({ type: 'ThumbsDown', streamId, game, clips: clips.length });
    on.onFeedback();
  }

  return (
    <div className={styles.buttons}>
      {!isRated && !stream.feedbackLeft && (
        <Button
          size="large"
          aria-label={$t('These are not the highlights I wanted')}
          icon={icon('icon-thumbs-down')}
          onClick={rateDown}
        />
      )}
      <Button size="large" icon={icon('icon-edit')} onClick={on.onEdit}>
        {$t('Edit Clips')}
      </Button>
      <Button
        size="large"
        type="primary"
        className={styles.export}
        icon={icon('icon-download')}
        loading={isLoading}
        onClick={() => {
          setRated(true);
          on.onExport();
        }}
      >
        {$t('Export highlight reel')}
      </Button>
    </div>
  );
}
