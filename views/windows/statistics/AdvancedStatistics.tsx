import cx from 'classnames';
import { $t } from 'services/i18n';
import { ENotificationSubType } from 'services/notifications/records';
import { useStoreState } from 'views/hooks/use-store-state';
import { ModalLayout } from 'views/shared/ModalLayout';
import PerformanceMetrics from 'views/shared/PerformanceMetrics';
import { Scrollable } from 'views/shared/Scrollable';
import { getStreamHealth } from 'views/shared/stream-health';
import { NotificationRow } from '../notifications/NotificationRow';
import { useNotifications } from '../notifications/use-notifications';
import styles from './AdvancedStatistics.module.css';

const getStatuses = () => ({
  offline: { text: $t('Your stream is currently offline'), icon: '', look: undefined },
  poor: {
    text: $t('Your stream is experiencing issues'),
    icon: 'fa fa-minus-circle',
    look: styles.error,
  },
  fair: {
    text: $t('Your stream is experiencing minor issues'),
    icon: 'fa fa-exclamation-triangle',
    look: styles.warning,
  },
  good: { text: $t('Your stream quality is good'), icon: 'fa fa-check', look: styles.success },
});

const icons: Partial<Record<ENotificationSubType, string>> = {
  [ENotificationSubType.DISCONNECTED]: cx('fa fa-plug-circle-xmark', styles.errorText),
  [ENotificationSubType.SKIPPED]: cx('fa fa-forward-step', styles.warningText),
  [ENotificationSubType.LAGGED]: cx('icon-time', styles.warningText),
  [ENotificationSubType.DROPPED]: cx('fa fa-arrow-down', styles.warningText),
};

function Status() {
  const { text, icon, look } = getStatuses()[useStoreState(getStreamHealth)];
  return (
    <div role="status" className={cx(styles.status, look)}>
      {icon && <i className={icon} aria-hidden />}
      {text}
    </div>
  );
}

function PerformanceNotifications() {
  const listed = useNotifications().filter(
    ({ subType }) => subType !== ENotificationSubType.DEFAULT,
  );
  if (listed.length === 0) {
    return <div className={styles.empty}>{$t("You don't have any notifications")}</div>;
  }
  return (
    <Scrollable className={styles.notifications}>
      {listed.map(notification => (
        <NotificationRow
          key={notification.id}
          notification={notification}
          icon={icons[notification.subType]}
          className={styles.notification}
        />
      ))}
    </Scrollable>
  );
}

/** How the stream goes now, and what has gone wrong with it. */
export default function AdvancedStatistics() {
  return (
    <ModalLayout hideFooter scrollable snapToWindowEdge>
      <h2>{$t('Status')}</h2>
      <Status />
      <h2>{$t('Live Stats')}</h2>
      <p>{$t('Click on a stat to add it to your footer')}</p>
      <PerformanceMetrics mode="full" className={styles.metrics} />
      <section className={styles.section}>
        <h2>{$t('Performance Notifications')}</h2>
        <PerformanceNotifications />
        <p className={styles.description}>
          {$t(
            'When Quillmarch detects performance issues with your stream, such as dropped frames, lagged frames, or a stream disconnection, troubleshooting notifications will be sent to you here.',
          )}
        </p>
      </section>
    </ModalLayout>
  );
}
