/*
 * Shows the notifications in two groups, unread ones above the rest. The list comes from
 * useNotifications and is split by its unread flag, so each entry lands in exactly one group and
 * keeps its order there. With none at all, a short text takes their place.
 */
import cx from 'classnames';
import { $t } from 'services/i18n';
import { ENotificationType, type NotificationRecord } from 'services/notifications/records';
import { Scrollable } from 'views/shared/Scrollable';
import { NotificationRow } from './NotificationRow';
import styles from './Notifications.module.css';
import { useNotifications } from './use-notifications';

/**
 * SUCCESS has no classes, so its row keeps an empty glyph element.
 */
const icons = {
  [ENotificationType.INFO]: 'fa fa-info-circle',
  [ENotificationType.WARNING]: cx('fa fa-exclamation-triangle', styles.warning),
  [ENotificationType.SUCCESS]: undefined,
};

/**
 * An empty group gives nothing, not even its title, so when all is read only the log appears.
 */
function Group({ title, notifications }: { title: string; notifications: NotificationRecord[] }) {
  if (notifications.length === 0) return null;
  return (
    <section aria-label={title} className={styles.group}>
      <h4>{title}</h4>
      {notifications.map(notification => (
        <NotificationRow
          key={notification.id}
          notification={notification}
          icon={icons[notification.type]}
        />
      ))}
    </section>
  );
}

export function Notifications() {
  const all = useNotifications();
  if (all.length === 0) {
    return <h2 className={styles.empty}>{$t("You don't have any notifications")}</h2>;
  }
  return (
    <Scrollable style={{ height: '100%' }}>
      <Group title={$t('New Notifications')} notifications={all.filter(({ unread }) => unread)} />
      <Group title={$t('Log')} notifications={all.filter(({ unread }) => !unread)} />
    </Scrollable>
  );
}
