import { Inject, Service } from 'services/core';
import type { UrlService } from 'services/hosts';
import { fetchAnswer, required } from 'services/platforms/answers';
import type { UsageStatisticsService } from 'services/usage-statistics';
import type { UserService } from 'services/user';
import { openExternal } from 'shell/client/external';
import { authorizedHeaders, warnOfFailure } from 'util/requests';

/** Opens pages of the maker's web site with the user logged in already. */
export class MagicLinkService extends Service {
  @Inject() private urlService!: UrlService;
  @Inject() private userService!: UserService;
  @Inject() private usageStatisticsService!: UsageStatisticsService;

  async getDashboardMagicLink(subPage = '', source?: string, os?: string): Promise<string> {
    const token = await this.fetchNewToken();
    if (subPage === 'multistream') {
      return this.urlService.getQuillmarchPage(
        `/content-hub/post/how-to-multistream-the-ultimate-guide-to-multistreaming?login_token=${token}`,
      );
    }
    const referral = source ? `&refl=${source}` : '';
    const system = os ? `&os=${os}` : '';
    return this.urlService.getQuillmarchPage(
      `/tarvo/magic/dashboard?login_token=${token}&r=${subPage}${referral}${system}`,
    );
  }

  /** An address that leads to another one of the maker's, with a session there. */
  async getMagicSessionUrl(targetUrl: string): Promise<string | undefined> {
    try {
      const token = await this.fetchNewToken();
      return this.urlService.getQuillmarchPage(
        `/tarvo/magic/init-session?login_token=${token}&r=${encodeURIComponent(targetUrl)}`,
      );
    } catch (failure) {
      warnOfFailure('Error generating session magic link', failure);
    }
  }

  async openWidgetThemesMagicLink() {
    await this.openDashboard('widgetthemes');
  }

  async openDonationSettings() {
    const isOpen = await this.openDashboard('settings/donation-settings');
    if (isOpen) this.usageStatisticsService.recordFeatureUsage('openDonationSettings');
  }

  async openAdvancedAlertTesting() {
    const isOpen = await this.openDashboard('advancedtesting');
    if (isOpen) this.usageStatisticsService.recordFeatureUsage('openAdvancedAlertTesting');
  }

  private async openDashboard(subPage: string): Promise<boolean> {
    try {
      openExternal(await this.getDashboardMagicLink(subPage));
      return true;
    } catch (failure) {
      warnOfFailure('Error generating dashboard magic link', failure);
      return false;
    }
  }

  /** A token is good for one page. */
  private async fetchNewToken(): Promise<string> {
    const address = this.urlService.getQuillmarchApi('login/token');
    const headers = authorizedHeaders(this.userService.apiToken);
    const answer = await fetchAnswer<{ login_token?: string } | null>(address, { headers });
    return required(answer?.login_token, 'token');
  }
}
