import cx from 'classnames';
import { $t } from 'services/i18n';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { ButtonTooltip } from './ButtonTooltip';
import styles from './PerformanceMetrics.module.css';

interface PerformanceMetricsProps {
  /** "full" shows all figures, and a click pins one; "limited" shows only the pinned ones. */
  mode: 'full' | 'limited';
  className?: string;
}

function getFigures() {
  const { views } = Services.PerformanceService;
  return [
    { key: 'cpu', icon: 'icon-cpu', label: $t('CPU'), value: `${views.cpuPercent}%` },
    { key: 'fps', icon: 'icon-fps', label: 'FPS', value: views.frameRate },
    {
      key: 'droppedFrames',
      icon: 'icon-dropped-frames',
      label: $t('Dropped Frames'),
      value: `${views.droppedFrames} (${views.percentDropped}%)`,
    },
    { key: 'bandwidth', icon: 'icon-bitrate', label: 'kb/s', value: views.bandwidth },
  ] as const;
}

/** Load, frame rate, dropped frames and bandwidth in a row. */
export default function PerformanceMetrics({ mode, className }: PerformanceMetricsProps) {
  const { CustomizationService } = Services;
  const { pinnedStatistics: pins } = useRealmObject(CustomizationService.state);
  const isFull = mode === 'full';
  const figures = useStoreState(getFigures).filter(({ key }) => isFull || pins[key]);

  const cells = figures.map(({ key, icon, label, value }) => {
    const content = (
      <>
        <i className={cx(icon, styles.icon)} aria-hidden />
        <span>
          <span className={styles.value}>{value}</span>{' '}
          {(isFull || key !== 'droppedFrames') && label}
        </span>
      </>
    );
    if (!isFull) {
      return (
        <span key={key} className={styles.cell}>
          {content}
        </span>
      );
    }
    const flipPin = () =>
      CustomizationService.actions.setSettings({ pinnedStatistics: { [key]: !pins[key] } });
    return (
      <ButtonTooltip
        key={key}
        placement="bottom"
        title={$t('Click to add %{stat} info to your footer', { stat: label })}
      >
        <button type="button" className={styles.cell} aria-pressed={pins[key]} onClick={flipPin}>
          {content}
        </button>
      </ButtonTooltip>
    );
  });
  return <div className={cx('performance-metrics', styles.metrics, className)}>{cells}</div>;
}
