import type { JsonRpcRequest, JsonrpcService } from 'services/api/jsonrpc';
import type { AppService } from 'services/app';
import { Inject } from 'services/core';
import { type DismissablesService, EDismissable } from 'services/dismissables';
import { $t } from 'services/i18n';
import { EAvailableFeatures, type IncrementalRolloutService } from 'services/incremental-rollout';
import type { MessageBoxesService } from 'services/message-boxes';
import { ENotificationType, type NotificationsService } from 'services/notifications';

/** What the guest camera tells the user outside its window. */
export class Notices {
  @Inject() private appService!: AppService;
  @Inject() private dismissablesService!: DismissablesService;
  @Inject() private incrementalRolloutService!: IncrementalRolloutService;
  @Inject() private jsonrpcService!: JsonrpcService;
  @Inject() private messageBoxesService!: MessageBoxesService;
  @Inject() private notificationsService!: NotificationsService;

  private endedVisit?: number;

  /** Once, to users who knew the studio without it. */
  async announceFeature() {
    const { incrementalRolloutService: rollout } = this;
    await rollout.featuresReady;
    const isNewUser = this.appService.state.onboarded;
    // Not `featureIsEnabled`: to developers, who have every feature, this is no news.
    const hasFeature = rollout.views.availableFeatures.includes(
      EAvailableFeatures.guestCamProduction,
    );
    if (!isNewUser && !hasFeature) return;
    if (!this.dismissablesService.views.shouldShow(EDismissable.PairviewRollout)) return;
    this.dismissablesService.dismiss(EDismissable.PairviewRollout);
    if (!isNewUser) this.push($t('You now have access to Pairview!'), this.openWindow());
  }

  /** Gives the id of the notification. */
  announceGuest(sourceId: string | undefined) {
    const message = $t('A guest has joined - click to show');
    return this.push(message, this.openWindow(sourceId))?.id;
  }

  tellOfFailure() {
    this.notificationsService.push({
      type: ENotificationType.WARNING,
      message: $t(
        'Pairview could not connect. Check your connection, and the link if you are a guest.',
      ),
    });
  }

  async confirmLeaving() {
    const answer = await this.messageBoxesService.show({
      type: 'warning',
      message: $t('You are about to join another room. Your guests will be disconnected.'),
      buttons: [$t('Cancel'), $t('Join')],
      cancelId: 0,
    });
    return answer === 1;
  }

  tellOfEndedVisit() {
    const notification = this.notificationsService.push({
      type: ENotificationType.WARNING,
      message: $t('Your host no longer sees or hears you - click to join again'),
      action: this.openWindow(),
    });
    this.endedVisit = notification?.id;
  }

  /** Without the invitation, a click would lead to the user's own room. */
  forgetEndedVisit() {
    this.markAsRead(this.endedVisit);
  }

  tellOfSleep() {
    this.notificationsService.push({
      type: ENotificationType.WARNING,
      message: $t('Pairview has ended while the computer slept - click to start it again'),
      action: this.openWindow(),
    });
  }

  markAsRead(id: number | undefined) {
    if (id !== undefined) this.notificationsService.markAsRead(id);
  }

  private openWindow(sourceId?: string) {
    const { jsonrpcService: calls } = this;
    return sourceId
      ? calls.createRequest('SourcesService', 'showGuestCamPropertiesBySourceId', sourceId)
      : calls.createRequest('SourcesService', 'showGuestCamProperties');
  }

  private push(message: string, action: JsonRpcRequest) {
    return this.notificationsService.push({
      type: ENotificationType.SUCCESS,
      lifeTime: -1,
      message,
      action,
    });
  }
}
