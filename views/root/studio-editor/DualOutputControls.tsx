import cx from 'classnames';
import { $t } from 'services/i18n';
import { EAvailableFeatures } from 'services/incremental-rollout';
import type { CanvasDisplay } from 'services/video';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import styles from './StudioEditor.module.css';

/** While a recording runs: whether this canvas is streamed, and whether it is recorded. */
function DualOutputIcons({ canvas }: { canvas: CanvasDisplay }) {
  const { isShown, isStreaming, isRecording } = useStoreState(() => {
    const { views } = Services.StreamingService;
    const features = Services.IncrementalRolloutService.views;
    const isHorizontal = canvas === 'horizontal';
    return {
      isShown:
        views.isRecording && features.featureIsEnabled(EAvailableFeatures.dualOutputRecording),
      isStreaming: isHorizontal ? views.isHorizontalStreaming : views.isVerticalStreaming,
      isRecording: isHorizontal ? views.isHorizontalRecording : views.isVerticalRecording,
    };
  });
  if (!isShown) return null;
  return (
    <>
      <i
        role="img"
        aria-label={$t('Live')}
        className={cx('icon-studio', styles.streamMark, { [styles.idle]: !isStreaming })}
      />
      <i
        role="img"
        aria-label={$t('Recording')}
        className={cx('icon-record', styles.recordMark, { [styles.idle]: !isRecording })}
      />
    </>
  );
}

/** Names the canvases above their previews. */
export function DualOutputControls({ canvases }: { canvases: CanvasDisplay[] }) {
  const manage = () => Services.SettingsService.actions.showSettings('Video');
  return (
    <div id="dual-output-header" className={styles.bar}>
      {canvases.map(canvas => (
        <span key={canvas} className={styles.title}>
          <i className={canvas === 'horizontal' ? 'icon-desktop' : 'icon-phone-case'} />
          {canvas === 'horizontal' ? $t('Horizontal Output') : $t('Vertical Output')}
          <DualOutputIcons canvas={canvas} />
        </span>
      ))}
      <button type="button" className={cx('link', styles.manageLink)} onClick={manage}>
        {$t('Manage Dual Output')}
      </button>
    </div>
  );
}
