import type { Subscription } from 'rxjs';
import { ENotificationType, type NotificationRecord } from 'services/notifications/records';
import { EPlatformCallResult } from 'services/platforms';
import { $i } from 'services/utils/media';
import { Services } from 'views/services';
import { injectState } from 'views/store';

const untilClicked = -1;

/** Lets the notifications pass through the footer, one at a time and in their order. */
export class NotificationsModule {
  state = injectState({ current: null as NotificationRecord | null });

  private queue = Services.NotificationsService.state.notifications.map(record => ({ ...record }));
  private isReady = false;
  /** A message of the window has the ticker's place. */
  private isInterrupted = false;
  private timer?: ReturnType<typeof setTimeout>;
  private sound?: HTMLAudioElement;
  private subscriptions: Subscription[] = [];

  init() {
    const { notificationPushed, notificationRead } = Services.NotificationsService;
    this.subscriptions = [
      notificationPushed.subscribe(notif => this.addNotif(notif)),
      notificationRead.subscribe(ids => this.clearQueueOfRead(ids)),
    ];
  }

  destroy() {
    for (const subscription of this.subscriptions) subscription.unsubscribe();
    clearTimeout(this.timer);
  }

  get settings() {
    return Services.NotificationsService.state.settings;
  }

  get unreadWarnings() {
    return Services.NotificationsService.views.getUnread(ENotificationType.WARNING);
  }

  get unreadNotifs() {
    return Services.NotificationsService.views.getUnread();
  }

  get platform() {
    return Services.UserService.views.platform?.type;
  }

  get ytDisabled() {
    return this.platform === 'youtube' && !Services.YoutubeService.state.liveStreamingEnabled;
  }

  setReadyToPlay() {
    if (this.isReady) return;
    this.isReady = true;
    this.playNext();
  }

  /** A message ends the notification that shows; the others follow when it has gone. */
  setInterrupted(isInterrupted: boolean) {
    if (isInterrupted === this.isInterrupted) return;
    this.isInterrupted = isInterrupted;
    this.playNext();
  }

  addNotif(notif: NotificationRecord) {
    // The state that the queue began with can be ahead of its event.
    const isKnown = [this.state.current, ...this.queue].some(known => known?.id === notif.id);
    if (isKnown || !this.settings.enabled) return;
    this.queue.push(notif);
    if (!this.state.current) this.playNext();
  }

  playNotif(notif: NotificationRecord) {
    clearTimeout(this.timer);
    this.state.setCurrent(notif);
    if (this.settings.playSound) this.playSound();
    if (notif.lifeTime === untilClicked) return;
    this.timer = setTimeout(() => this.playNext(), notif.lifeTime);
  }

  playNext() {
    clearTimeout(this.timer);
    this.queue = this.settings.enabled ? this.queue.filter(({ unread }) => unread) : [];
    const next = this.isReady && !this.isInterrupted && this.queue.shift();
    if (next) this.playNotif(next);
    else this.state.setCurrent(null);
  }

  clearQueueOfRead(ids: number[]) {
    this.queue = this.queue.filter(({ id }) => !ids.includes(id));
    const { current } = this.state;
    if (current && ids.includes(current.id)) this.playNext();
  }

  clickNotif() {
    const { actions } = Services.NotificationsService;
    const { current } = this.state;
    if (!current) return;
    this.playNext();
    if (!current.action) return actions.showNotifications();
    actions.applyAction(current.id);
    actions.markAsRead(current.id);
  }

  openYoutubeEnable() {
    Services.YoutubeService.actions.openYoutubeEnable();
  }

  /** YouTube is asked again: until then the studio goes by what it heard at the login. */
  async confirmYoutubeEnabled() {
    if (this.platform !== 'youtube') return;
    const { actions } = Services.YoutubeService;
    const answer = await actions.return.validatePlatform();
    if (answer === EPlatformCallResult.Success) actions.prepopulateInfo();
  }

  private playSound() {
    this.sound ??= new Audio($i('sound/ding.wav'));
    this.sound.play().catch(error => console.warn('A notification stays silent:', error));
  }
}
