/*
 * Draws one notification as a row with glyph, message and age. The content is the same in both
 * forms; only the element around it depends on whether there is an action.
 */
import cx from 'classnames';
import type { NotificationRecord } from 'services/notifications/records';
import { Services } from 'views/services';
import { timeAgo } from 'views/shared/time-ago';
import styles from './NotificationRow.module.css';

interface NotificationRowProps {
  notification: NotificationRecord;
  /** The classes of its glyph. */
  icon?: string;
  className?: string;
}

/** One that has an action is a button. */
export function NotificationRow({ notification, icon, className }: NotificationRowProps) {
  const { id, message, date, action } = notification;
  const content = (
    <>
      <i className={icon} aria-hidden />
      <span>{message}</span>
      <span className={styles.date}>{timeAgo(date)}</span>
    </>
  );
  // A plain row stays out of the tab order. The button sends only the id, and the service applies
  // the action.
  if (!action) return <div className={cx(styles.row, className)}>{content}</div>;
  return (
    <button
      type="button"
      className={cx(styles.row, className)}
      onClick={() => Services.NotificationsService.actions.applyAction(id)}
    >
      {content}
    </button>
  );
}
