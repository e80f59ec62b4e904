import type { Subscription } from 'rxjs';
import { ENotificationType, type NotificationRecord } from 'services/notifications/records';
import { EPlatformCallResult } from 'services/platforms';
import { $i } from 'services/utils/media';
import { Services } from 'views/services';
import { injectState } from 'views/store';

const untilClicked = -1;
/** What shows for longer would hold up others, and gives way to them. */
const turn = 8000;

const isLasting = ({ lifeTime }: NotificationRecord) =>
  lifeTime === untilClicked || lifeTime > turn;

/**
 * Lets the notifications pass through the footer one at a time. What lasts gives way to what is new, and
 * comes back. Of those that wait for a click, the first stays.
 */
export class NotificationsModule {
  /** The footer goes with each change of collection, and nothing is to show twice for that. */
  static readonly outlastsViews = true;

  state = injectState({ current: null as NotificationRecord | null });

  private queue = Services.NotificationsService.state.notifications.map(record => ({ ...record }));
  private heard = new Set<number>();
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

  /** While there is a place for them. */
  setReadyToPlay(isReady = true) {
    if (isReady === this.isReady) return;
    this.isReady = isReady;
    this.putBack();
    this.playNext();
  }

  /** A message takes the place of the notification that shows; the others follow when it has gone. */
  setInterrupted(isInterrupted: boolean) {
    if (isInterrupted === this.isInterrupted) return;
    this.isInterrupted = isInterrupted;
    this.putBack();
    this.playNext();
  }

  addNotif(notif: NotificationRecord) {
    // The state that the queue began with can be ahead of its event.
    const isKnown = [this.state.current, ...this.queue].some(known => known?.id === notif.id);
    if (isKnown || !this.settings.enabled) return;
    if (notif.code) this.queue = this.queue.filter(({ code }) => code !== notif.code);
    this.queue.push(notif);
    const { current } = this.state;
    if (current && !isLasting(current)) return;
    // The same measurement again takes the place of the last one.
    if (!notif.code || notif.code !== current?.code) this.putBack();
    this.playNext();
  }

  playNotif(notif: NotificationRecord) {
    clearTimeout(this.timer);
    this.state.setCurrent(notif);
    if (this.settings.playSound && notif.playSound && !this.heard.has(notif.id)) this.playSound();
    this.heard.add(notif.id);
    if (notif.lifeTime === untilClicked) return;
    const time = this.queue.length > 0 ? Math.min(notif.lifeTime, turn) : notif.lifeTime;
    this.timer = setTimeout(() => this.playNext(), time);
  }

  playNext() {
    clearTimeout(this.timer);
    this.queue = this.settings.enabled ? this.queue.filter(({ unread }) => unread) : [];
    const next = this.isReady && !this.isInterrupted && this.findNext();
    this.queue = this.queue.filter(notif => notif !== next);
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

  private findNext() {
    return this.queue.toSorted((one, other) => this.getRank(one) - this.getRank(other)).at(0);
  }

  /** The lowest shows first, and of the same rank the one that came first. */
  private getRank({ id, type, lifeTime }: NotificationRecord) {
    const waits = lifeTime === untilClicked;
    const isWarning = type === ENotificationType.WARNING;
    if (!this.heard.has(id) && (isWarning || !waits)) return 0;
    if (!waits) return 3;
    return isWarning ? 1 : 2;
  }

  /** What waits for a click, or shows for long, comes back. */
  private putBack() {
    const { current } = this.state;
    if (current && isLasting(current)) this.queue.unshift(current);
  }

  private playSound() {
    this.sound ??= new Audio($i('sound/ding.wav'));
    this.sound.play().catch(error => console.warn('A notification stays silent:', error));
  }
}
