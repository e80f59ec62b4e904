import { Inject } from 'services/core';
import type { NotificationsService } from 'services/notifications';
import { ENotificationType } from 'services/notifications/records';
import { asRecord, asText } from 'util/arguments';
import { disturbing } from '../app-limits';
import { type ApiCallContext, apiMethod, EApiPermissions, Module } from '../module';

const longestMessage = 500;

export class NotificationsModule extends Module {
  readonly moduleName = 'Notifications';
  readonly permissions = [EApiPermissions.Notifications];

  @Inject() private notificationsService!: NotificationsService;

  /** It names its app, and never has an action: that would be a call of any service. */
  @apiMethod(disturbing)
  push({ app }: ApiCallContext, notification: unknown) {
    const { message, type } = asRecord(notification, 'notification');
    this.notificationsService.push({
      message: `${app.manifest.name}: ${asText(message, 'message')}`.slice(0, longestMessage),
      type:
        Object.values(ENotificationType).find(known => known === type) ?? ENotificationType.INFO,
    });
  }
}
