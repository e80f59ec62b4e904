import { Tooltip } from 'antd';
import {
  EAiDetectionState,
  type HighlightedStream,
  type HighlighterClip,
} from 'services/highlighter/models';
import { $t } from 'services/i18n';
import { LoadingBars } from 'views/shared/LoadingBars';
import { ClipFan } from '../clips/ClipFan';
import { countClips } from '../clips/count-clips';
import { ScrubFrame } from '../clips/ScrubFrame';
import { PlayButton } from '../preview/PlayButtons';
import { isDetecting } from './detection';
import { summarizeEvents } from './event-summary';
import styles from './StreamCard.module.css';

export interface CardPartProps {
  stream: HighlightedStream;
  clips: HighlighterClip[];
  /** The clips are being loaded for a preview or an export. */
  isLoading: boolean;
}

function Status({ stream, clips, isLoading }: CardPartProps) {
  if (isLoading) return <LoadingBars width={15} />;
  if (clips.length > 0) return <PlayButton size={38} />;
  switch (stream.state.type) {
    case EAiDetectionState.IN_PROGRESS:
      return $t('Searching for highlights...');
    case EAiDetectionState.CANCELED_BY_USER:
      return $t('Highlights cancelled');
    case EAiDetectionState.ERROR:
      return $t('Highlights failed');
    default:
      return null;
  }
}

export function Thumbnail({ onPreview, ...props }: CardPartProps & { onPreview: () => void }) {
  const { stream, clips } = props;
  const pictured = clips.filter(clip => clip.scrubSprite);
  const first = pictured.find(clip => clip.streamInfo?.[stream.id]?.orderPosition === 0);
  return (
    <button
      type="button"
      className={styles.thumbnail}
      aria-label={clips.length > 0 ? $t('Preview') : undefined}
      disabled={isDetecting(stream) || clips.length === 0}
      onClick={onPreview}
    >
      <ScrubFrame sprite={(first ?? pictured[0])?.scrubSprite} height={237.6} />
      <span className={styles.status}>
        <Status {...props} />
      </span>
    </button>
  );
}

export function RotatedClips({ clips }: { clips: HighlighterClip[] }) {
  if (clips.length === 0) return null;
  return (
    <div className={styles.fan}>
      <ClipFan clips={clips} height={39.2} className={styles.fanned} />
      <span className={styles.count}>{countClips(clips)}</span>
    </div>
  );
}

export function StreamCardInfo({ clips, game }: { clips: HighlighterClip[]; game: string }) {
  const entries = summarizeEvents(clips, game);
  if (entries.length === 0) return $t('No events found');
  return (
    <Tooltip title={entries.join(' | ')}>
      <span className={styles.summary}>{entries.join('\u2002 ')}</span>
    </Tooltip>
  );
}
