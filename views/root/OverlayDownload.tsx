import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import styles from './Banner.module.css';

/** The overlay that is on its way, below the title bar of whatever page the user works on meanwhile. */
export function OverlayDownload() {
  const { OverlaysPersistenceService } = Services;
  const { download } = useStoreState(() => ({
    download: OverlaysPersistenceService.state.download,
  }));
  if (!download) return null;
  return (
    <aside className={styles.banner} aria-label={$t('Installing overlay...')}>
      <strong>{download.name}</strong>
      <span>{$t('Installing overlay...')}</span>
      <progress value={download.percent} />
      <button
        type="button"
        className={`link ${styles.close}`}
        onClick={() => OverlaysPersistenceService.actions.cancelDownload()}
      >
        {$t('Cancel')}
      </button>
    </aside>
  );
}
