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

  private zoomChanges?: Subscription;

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
    page.setZoomFactor(this.customizationService.state.chatZoomFactor);
    this.zoomChanges = this.customizationService.settingsChanged.subscribe(({ chatZoomFactor }) => {
      if (chatZoomFactor) page.setZoomFactor(chatZoomFactor);
    });
    void this.load();
    return page;
  }

  async load() {
    if (!this.page) return;
    try {
      await loadChat(this.page, this.address);
    } catch (failure) {
      warnOfFailure('The chat of the relay has not loaded', failure);
    }
  }

  close() {
    this.zoomChanges?.unsubscribe();
    this.page?.destroy();
    this.page = undefined;
  }
}
