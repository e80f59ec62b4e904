import cx from 'classnames';
import { $t } from 'services/i18n';
import type { CanvasDisplay } from 'services/video';
import { Services } from 'views/services';
import styles from './StudioEditor.module.css';

/** Names the canvases above their previews. */
export function DualOutputControls({ canvases }: { canvases: CanvasDisplay[] }) {
  const manage = () => Services.SettingsService.actions.showSettings('Video');
  return (
    <div id="dual-output-header" className={styles.dualOutputHeader}>
      {canvases.includes('horizontal') && (
        <span>
          <i className="icon-desktop" /> {$t('Horizontal Output')}
        </span>
      )}
      {canvases.includes('vertical') && (
        <span>
          <i className="icon-phone-case" /> {$t('Vertical Output')}
        </span>
      )}
      <button type="button" className={cx('link', styles.manageLink)} onClick={manage}>
        {$t('Manage Dual Output')}
      </button>
    </div>
  );
}
