import cx from 'classnames';
import { $t } from 'services/i18n';
import { EStreamQuality } from 'services/performance';
import { EStreamingState } from 'services/streaming';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { IconButton } from 'views/shared/IconButton';
import styles from './StudioFooter.module.css';

function getLook() {
  const status = Services.StreamingService.views.streamingStatus;
  if (status === EStreamingState.Offline) return undefined;
  const quality = Services.PerformanceService.views.streamQuality;
  if (status === EStreamingState.Reconnecting || quality === EStreamQuality.POOR) {
    return styles.warning;
  }
  return quality === EStreamQuality.FAIR ? styles.info : styles.success;
}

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
      className={cx(styles.performance, useStoreState(getLook))}
      onClick={showStatistics}
    />
  );
}
