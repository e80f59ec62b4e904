import cx from 'classnames';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { IconButton } from 'views/shared/IconButton';
import { getStreamHealth } from 'views/shared/stream-health';
import styles from './StudioFooter.module.css';

const looks = { offline: undefined, poor: styles.warning, fair: styles.info, good: styles.success };

function showStatistics() {
  Services.WindowsService.actions.showWindow({
    componentName: 'AdvancedStatistics',
    title: $t('Performance Metrics'),
    size: { width: 700, height: 550, minWidth: 500, minHeight: 400 },
    resizable: true,
    maximizable: false,
  });
  Services.UsageStatisticsService.actions.recordFeatureUsage('PerformanceStatistics');
}

/** Its colour says how well the stream goes. */
export function PerformanceButton() {
  return (
    <IconButton
      icon="icon-stats"
      title={$t('Open Performance Window')}
      placement="left"
      large
      className={cx(styles.performance, looks[useStoreState(getStreamHealth)])}
      onClick={showStatistics}
    />
  );
}
