import { Button } from 'antd';
import cx from 'classnames';
import { $t } from 'services/i18n';
import { Services } from 'views/services';
import styles from './StudioEditor.module.css';

/** Names the edited scene and the live one, with the button that leads from one to the other. */
export function StudioModeControls({ isStacked }: { isStacked: boolean }) {
  const label = cx(styles.title, styles.studioModeLabel);
  return (
    <div className={styles.bar}>
      <span className={label}>{$t('studioModeEdit')}</span>
      <Button onClick={() => Services.TransitionsService.actions.executeStudioModeTransition()}>
        {$t('Transition')}
        <i className={isStacked ? 'fas fa-arrow-down' : 'fas fa-arrow-right'} aria-hidden />
      </Button>
      <span className={label}>{$t('Live')}</span>
    </div>
  );
}
