import { Subject } from 'rxjs';
import { runStoredAction } from 'services/api/stored-actions';
import { Inject, mutation, PersistentStatefulService, ViewHandler } from 'services/core';
import { $t } from 'services/i18n';
import { createSwitchField, type ObsFormField } from 'services/settings/form-fields';
import type { WindowsService } from 'services/windows';
import { withoutGaps } from 'util/records';
import {
  ENotificationSubType,
  ENotificationType,
  type NewNotification,
  type NotificationRecord,
  type NotificationSettings,
} from './records';

export * from './records';

interface NotificationsState {
  /** Newest first. */
  notifications: NotificationRecord[];
  settings: NotificationSettings;
}

class NotificationsViews extends ViewHandler<NotificationsState> {
  get lastNotification(): NotificationRecord | undefined {
    return this.state.notifications[0];
  }

  getNotification(id: number) {
    return this.state.notifications.find(notification => notification.id === id);
  }

  getAll(type?: ENotificationType) {
    return this.state.notifications.filter(notification => !type || notification.type === type);
  }

  getUnread(type?: ENotificationType) {
    return this.getAll(type).filter(({ unread }) => unread);
  }

  getRead(type?: ENotificationType) {
    return this.getAll(type).filter(({ unread }) => !unread);
  }

  getSettings() {
    return this.state.settings;
  }

  getSettingsFormData(): ObsFormField[] {
    const { enabled, playSound } = this.state.settings;
    return [
      createSwitchField('enabled', $t('Enable notifications'), enabled),
      { ...createSwitchField('playSound', $t('Enable sound'), playSound), enabled },
    ];
  }
}

/** What the studio has told the user in this run. */
export class NotificationsService extends PersistentStatefulService<NotificationsState> {
  static override defaultState: NotificationsState = {
    notifications: [],
    settings: { enabled: true, playSound: false },
  };

  static override filter(state: object) {
    return { ...state, notifications: [] };
  }

  @Inject() private windowsService!: WindowsService;

  notificationPushed = new Subject<NotificationRecord>();
  notificationRead = new Subject<number[]>();

  private nextId = 1;

  override get views() {
    return new NotificationsViews(this.state);
  }

  /** Gives nothing back for a singleton that was refused. */
  push(given: NewNotification): NotificationRecord | undefined {
    const isRepeated = this.state.notifications.some(({ message }) => message === given.message);
    if (given.singleton && isRepeated) return undefined;
    const notification: NotificationRecord = {
      id: this.nextId++,
      unread: true,
      date: Date.now(),
      type: ENotificationType.INFO,
      subType: ENotificationSubType.DEFAULT,
      playSound: true,
      lifeTime: 8000,
      showTime: false,
      ...withoutGaps(given),
      message: given.message,
    };
    this.PUSH(notification);
    this.notificationPushed.next(notification);
    return notification;
  }

  /** The notification stays unread, and a failure of its action stays in the log. */
  applyAction(id: number) {
    const action = this.views.getNotification(id)?.action;
    if (action) runStoredAction(action);
  }

  markAsRead(id: number) {
    if (!this.views.getNotification(id)) return;
    this.MARK_AS_READ(id);
    this.notificationRead.next([id]);
  }

  markAllAsRead() {
    const ids = this.views.getUnread().map(({ id }) => id);
    if (ids.length === 0) return;
    this.MARK_ALL_AS_READ();
    this.notificationRead.next(ids);
  }

  setSettings(patch: Partial<NotificationSettings>) {
    this.SET_SETTINGS(patch);
  }

  restoreDefaultSettings() {
    this.setSettings(NotificationsService.defaultState.settings);
  }

  showNotifications() {
    this.windowsService.showWindow({
      componentName: 'NotificationsAndNews',
      title: $t('Notifications & News'),
      size: { width: 600, height: 600 },
    });
  }

  @mutation()
  private PUSH(notification: NotificationRecord) {
    this.state.notifications.unshift(notification);
  }

  @mutation()
  private MARK_AS_READ(id: number) {
    this.state.notifications.find(notification => notification.id === id)!.unread = false;
  }

  @mutation()
  private MARK_ALL_AS_READ() {
    for (const notification of this.state.notifications) notification.unread = false;
  }

  @mutation()
  private SET_SETTINGS(patch: Partial<NotificationSettings>) {
    this.state.settings = { ...this.state.settings, ...patch };
  }
}
