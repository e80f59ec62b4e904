import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { NotificationsService } from 'services/notifications';
import {
  ENotificationSubType,
  ENotificationType,
  type NewNotification,
} from 'services/notifications/records';
import type { UserService } from 'services/user';

const facebookLimit = 8 * 3600_000;
const facebookWarningTime = 10 * 60_000;

const reconnectingText = () => $t('Stream has disconnected, attempting to reconnect.');

/** What the user hears of a running stream. */
export class StreamNotices {
  @Inject() private notificationsService!: NotificationsService;
  @Inject() private userService!: UserService;

  private limitTimer: ReturnType<typeof setTimeout> | undefined;

  showReconnecting() {
    this.pushUnlessUnread({
      type: ENotificationType.WARNING,
      subType: ENotificationSubType.DISCONNECTED,
      message: reconnectingText(),
      lifeTime: -1,
    });
  }

  clearReconnecting() {
    const notifications = this.notificationsService.views.getAll();
    const newest = notifications.find(({ message }) => message === reconnectingText());
    if (newest) this.notificationsService.markAsRead(newest.id);
  }

  onLive() {
    clearTimeout(this.limitTimer);
    this.limitTimer = setTimeout(() => this.warnOfLimit(), facebookLimit - facebookWarningTime);
  }

  onOffline() {
    clearTimeout(this.limitTimer);
    // It would stay for good, though nothing is attempted any more.
    this.clearReconnecting();
  }

  private warnOfLimit() {
    if (this.userService.platformType !== 'facebook') return;
    this.pushUnlessUnread({
      message: $t('You are 10 minutes away from the 8 hour stream limit'),
      lifeTime: facebookWarningTime,
    });
  }

  private pushUnlessUnread(notification: NewNotification) {
    const unread = this.notificationsService.views.getUnread();
    if (unread.some(({ message }) => message === notification.message)) return;
    this.notificationsService.push({ ...notification, showTime: true });
  }
}
