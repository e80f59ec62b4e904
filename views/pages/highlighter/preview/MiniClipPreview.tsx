import cx from 'classnames';
import { SCRUB_HEIGHT } from 'services/highlighter/constants';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { CheckboxInput } from 'views/shared/inputs';
import { splitPath } from '../clips/file-names';
import { ScrubFrame } from '../clips/ScrubFrame';
import styles from './PreviewModal.module.css';

interface MiniClipPreviewProps {
  clipId: string;
  streamId?: string;
  showDisabled: boolean;
  clipStateChanged: (path: string, enabled: boolean) => void;
  emitPlayClip: () => void;
}

export function MiniClipPreview({
  clipId,
  streamId,
  showDisabled,
  ...events
}: MiniClipPreviewProps) {
  const { HighlighterService } = Services;
  const clip = useStoreState(() => HighlighterService.views.clipsDictionary[clipId]);
  if (!clip || (!clip.enabled && !showDisabled)) return null;
  const { name } = splitPath(clipId);

  function enable(enabled: boolean) {
    HighlighterService.actions.manuallyEnableClip(clipId, enabled, streamId);
    events.clipStateChanged(clipId, enabled);
  }

  return (
    <div className={styles.mini}>
      <button
        type="button"
        className={cx(styles.thumbnail, { [styles.disabled]: !clip.enabled })}
        aria-label={$t('Play %{name}', { name })}
        onClick={events.emitPlayClip}
      >
        <ScrubFrame sprite={clip.scrubSprite} height={SCRUB_HEIGHT / 6} />
      </button>
      <CheckboxInput
        className={styles.checkbox}
        aria-label={name}
        value={clip.enabled}
        onChange={enable}
      />
    </div>
  );
}
