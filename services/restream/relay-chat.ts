import type { Subscription } from 'rxjs';
import { loadChat } from 'services/chat/load-chat';
import { Inject } from 'services/core';
import type { CustomizationService } from 'services/customization';
import type { UrlService } from 'services/hosts';
import type { FacebookService } from 'services/platforms/facebook';
import type { StreamingService } from 'services/streaming';
import type { UserService } from 'services/user';
import { EmbeddedPage } from 'shell/client/embedded-page';
import { openExternal } from 'shell/client/external';
import { type Area, nowhere } from 'util/rect';
import { isUrl, warnOfFailure } from 'util/requests';

/** Those to which the page can also write. */
const writablePlatforms = ['youtube', 'twitch', 'facebook'];

/** The maker's page that joins the chats of all platforms. */
export class RelayChat {
  @Inject() private customizationService!: CustomizationService;
  @Inject() private facebookService!: FacebookService;
  @Inject() private streamingService!: StreamingService;
  @Inject() private urlService!: UrlService;
  @Inject() private userService!: UserService;

  page?: EmbeddedPage;

  private bounds = nowhere;
  private hasFailed = false;
  private zoomChanges?: Subscription;

  constructor(private readonly onFailed: (hasFailed: boolean) => void) {}

  get address() {
    const { enabledPlatforms } = this.streamingService.views;
    const query = new URLSearchParams({ oauth_token: this.userService.apiToken ?? '' });
    if (enabledPlatforms.includes('facebook')) {
      const { state, views } = this.facebookService;
      query.set('fbVideoId', state.settings.liveVideoId ?? '');
      query.set('fbToken', views.getDestinationToken());
    }
    const writable = enabledPlatforms.filter(platform => writablePlatforms.includes(platform));
    const mode = this.customizationService.isDarkTheme ? 'night' : 'day';
    const writing = writable.length > 0 ? `&mode=${mode}&send=true&platforms=${writable}` : '';
    return this.urlService.getQuillmarchPage(`/embed/chat?${query}${writing}`);
  }

  open(): EmbeddedPage {
    if (this.page && !this.page.isDestroyed) return this.page;
    this.close();
    const page = new EmbeddedPage({ partition: this.userService.state.auth?.partition });
    this.page = page;
    page.on('window-requested', address => isUrl(address) && openExternal(address));
    page.on('navigated', () => this.note(page, false));
    page.on('failed', () => this.note(page, true));
    page.setZoomFactor(this.customizationService.state.chatZoomFactor);
    this.zoomChanges = this.customizationService.settingsChanged.subscribe(({ chatZoomFactor }) => {
      if (chatZoomFactor) page.setZoomFactor(chatZoomFactor);
    });
    void this.load();
    return page;
  }

  async load() {
    const { page } = this;
    if (!page) return;
    try {
      await loadChat(page, this.address);
    } catch (failure) {
      this.note(page, true);
      warnOfFailure('The chat of the relay has not loaded', failure);
    }
  }

  setBounds(bounds: Area) {
    this.bounds = bounds;
    this.place();
  }

  close() {
    this.zoomChanges?.unsubscribe();
    this.page?.destroy();
    this.page = undefined;
  }

  /** The browser's own error page stays out of sight. */
  private note(page: EmbeddedPage, hasFailed: boolean) {
    if (page !== this.page) return;
    this.hasFailed = hasFailed;
    this.onFailed(hasFailed);
    this.place();
  }

  private place() {
    this.page?.setBounds(this.hasFailed ? nowhere : this.bounds);
  }
}
