import { Inject } from 'services/core';
import type { CustomizationService } from 'services/customization';
import { shellId, type UrlService } from 'services/hosts';
import type { I18nService } from 'services/i18n';
import type { MagicLinkService } from 'services/magic-link';
import type { WindowsService } from 'services/windows';

/** The addresses of the maker's pages that show an account. */
export class AccountPages {
  @Inject() private customizationService!: CustomizationService;
  @Inject() private i18nService!: I18nService;
  @Inject() private magicLinkService!: MagicLinkService;
  @Inject() private urlService!: UrlService;
  @Inject() private windowsService!: WindowsService;

  dashboard(apiToken: string, subPage: string, hidenav: boolean) {
    const { locale } = this.i18nService.state;
    return this.urlService.getQuillmarchPage(
      `/tarvo/dashboard?oauth_token=${apiToken}&mode=${this.mode}&r=${subPage}&l=${locale}&hidenav=${hidenav}`,
    );
  }

  recentEvents(widgetToken: string) {
    const { isMediaShare } = this.windowsService.state.RecentEvents?.queryParams ?? {};
    const view = isMediaShare ? '&view=media-share' : '';
    return this.urlService.getQuillmarchPage(
      `/dashboard/recent-events?token=${widgetToken}&mode=${this.mode}&${shellId}${view}`,
    );
  }

  alertboxLibrary(id?: string) {
    return this.withSession(`/alert-box-themes?mode=${this.mode}&tarvo${id ? `&id=${id}` : ''}`);
  }

  overlays(type?: string, id?: string, install?: string) {
    const folder = type && !id ? `/${type}` : '';
    const fragment = type && id ? `#/?type=${type}&id=${id}` : '';
    const order = install ? `&install=${install}` : '';
    return this.withSession(`/library${folder}?mode=${this.mode}&tarvo${fragment}${order}`);
  }

  appStore(appId?: string, type?: string) {
    return this.withSession(
      `/library/app-store${appId ? `/app/${appId}` : ''}${type ? `/${type}` : ''}`,
    );
  }

  private get mode() {
    return this.customizationService.isDarkTheme ? 'night' : 'day';
  }

  private async withSession(path: string) {
    const address = this.urlService.getQuillmarchPage(path);
    return this.magicLinkService.actions.return.getMagicSessionUrl(address);
  }
}
