import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { JsonrpcService } from 'services/api/jsonrpc';
import { InitAfter, Inject, Service } from 'services/core';
import type { CustomizationService } from 'services/customization';
import type { UrlService } from 'services/hosts';
import { $t, type I18nService } from 'services/i18n';
import type { NotificationsService } from 'services/notifications';
import { ENotificationSubType, ENotificationType } from 'services/notifications/records';
import type { UserService } from 'services/user';
import type { WindowsService } from 'services/windows';
import { getStartRecord } from 'shell/client/ipc';
import { authorizedHeaders, jfetch, warnOfFailure } from 'util/requests';
import { type Announcement, readAnnouncement, readNews } from './announcement';
import { AnnouncementsServiceEphemeralState, AnnouncementsServicePersistedState } from './state';

export type { Announcement } from './announcement';

export type ClickType = 'action' | 'dismissal';

interface Status {
  newUnreadAnnouncements?: unknown;
  newUnreadAnnouncement?: unknown;
}

/** A new user is left in peace for this long. */
const quietTime = 7 * 24 * 60 * 60_000;

/** What the maker has to say: a list of news, a banner, and a word at the login. */
@InitAfter('UserService')
export class AnnouncementsService extends Service {
  @Inject() private customizationService!: CustomizationService;
  @Inject() private i18nService!: I18nService;
  @Inject() private jsonrpcService!: JsonrpcService;
  @Inject() private notificationsService!: NotificationsService;
  @Inject() private urlService!: UrlService;
  @Inject() private userService!: UserService;
  @Inject() private windowsService!: WindowsService;

  state = AnnouncementsServicePersistedState.inject();
  currentAnnouncements = AnnouncementsServiceEphemeralState.inject();

  override init() {
    this.userService.userLogin.subscribe(() => {
      this.fetchLatestNews().catch(failure => warnOfFailure('No word of new news', failure));
      void this.getBanner();
    });
  }

  /** Fetched once a run. */
  async getNews() {
    if (this.currentAnnouncements.news.length === 0) this.setNews(await this.fetchNews());
  }

  seenNews() {
    const [newest] = this.currentAnnouncements.news;
    if (newest) this.setLatestRead(newest.id);
  }

  closeNews(newsId: number) {
    return this.postClose(newsId, 'action');
  }

  async getBanner() {
    this.setBanner(await this.fetchBanner());
  }

  /** The banner goes at once, however long the maker takes to hear of it. */
  async closeBanner(clickType: ClickType) {
    const id = this.currentAnnouncements.banner?.id;
    if (id === undefined) return;
    this.setBanner(null);
    await this.postClose(id, clickType);
  }

  openNewsWindow() {
    this.windowsService.showWindow({
      componentName: 'NotificationsAndNews',
      title: $t('Notifications & News'),
      size: { width: 500, height: 600 },
    });
  }

  clearNews() {
    this.currentAnnouncements.db.write(() => {
      this.currentAnnouncements.news = [];
      this.currentAnnouncements.banner = null;
    });
  }

  setNews(news: Announcement[]) {
    this.currentAnnouncements.db.write(() => {
      this.currentAnnouncements.news = news;
    });
  }

  setBanner(banner: Announcement | null) {
    this.currentAnnouncements.db.write(() => {
      this.currentAnnouncements.banner = banner;
    });
  }

  setLatestRead(id: number) {
    this.state.db.write(() => {
      this.state.lastReadId = id;
    });
  }

  /** The log is made at the first start, and never replaced. */
  private async recentlyInstalled() {
    const log = await stat(join(getStartRecord().paths.userData, 'app.log')).catch(() => null);
    return !log || Date.now() - log.birthtimeMs < quietTime;
  }

  private async isSilent() {
    return (await this.recentlyInstalled()) || !this.customizationService.state.enableAnnouncements;
  }

  private async fetchLatestNews() {
    if (await this.isSilent()) return;
    const lastAnnouncementId = `${this.state.lastReadId}`;
    const status = await this.ask<Status | null>('announcements/status', { lastAnnouncementId });
    const { header } = readAnnouncement(status?.newUnreadAnnouncement);
    if (!status?.newUnreadAnnouncements || !header) return;
    this.notificationsService.push({
      message: header,
      type: ENotificationType.SUCCESS,
      subType: ENotificationSubType.NEWS,
      playSound: false,
      lifeTime: -1,
      action: this.jsonrpcService.createRequest('AnnouncementsService', 'openNewsWindow'),
    });
  }

  private async fetchNews(): Promise<Announcement[]> {
    try {
      const { locale } = this.i18nService.state;
      const news = readNews(await this.ask('announcements/get', { locale }));
      if (news[0]?.id) return news;
    } catch (failure) {
      warnOfFailure('The news could not be read', failure);
    }
    return this.currentAnnouncements.news;
  }

  private async fetchBanner(): Promise<Announcement | null> {
    if (await this.isSilent()) return null;
    try {
      const { locale } = this.i18nService.state;
      const banner = readAnnouncement(await this.ask('announcement/get', { locale }));
      return banner.id ? banner : null;
    } catch (failure) {
      warnOfFailure('The banner could not be read', failure);
      return null;
    }
  }

  private ask<Answer>(endpoint: string, parameters: Record<string, string>) {
    const query = new URLSearchParams({
      clientId: this.userService.getLocalUserId(),
      ...parameters,
    });
    const headers = authorizedHeaders(this.userService.apiToken);
    const address = this.urlService.getQuillmarchApi(`${endpoint}?${query}`);
    return jfetch<Answer>(address, { headers }, { forceJson: true });
  }

  private postClose(announcementId: number, clickType: ClickType) {
    const json = new Headers({ 'Content-Type': 'application/json' });
    const clientId = this.userService.getLocalUserId();
    return jfetch(this.urlService.getQuillmarchApi('announcement/close'), {
      method: 'POST',
      headers: authorizedHeaders(this.userService.apiToken, json),
      body: JSON.stringify({ clientId, announcementId, clickType }),
    });
  }
}
