import { Inject, Service } from 'services/core';
import type { I18nService } from 'services/i18n';
import { usesBetaServers, usesLocalServers } from 'util/build-mode';
import { getAddress, getHost, schemeOf } from './addresses';

export { getAddress, getHost, getWholeAddress } from './addresses';

/** What the maker's pages know the studio's shell by. */
export const shellId = 'desktop';

/** The maker's hosts for the servers that this run uses: the real ones, the beta or local ones. */
export class HostsService extends Service {
  get quillmarch() {
    return getHost('quillmarch');
  }

  /** With its scheme. */
  get io() {
    if (usesLocalServers()) return `http://io.${getHost('localQuillmarch')}:4567`;
    return getAddress(usesBetaServers() ? 'betaQuillmarch' : 'io');
  }

  get overlays() {
    return getHost('overlays');
  }

  get media() {
    return getHost('media');
  }

  get cdn() {
    return getHost('cdn');
  }

  get platform() {
    return getHost('platform');
  }

  get analitycs() {
    return getHost('analitycs');
  }
}

/** Builds the addresses of the maker's pages and API. */
export class UrlService extends Service {
  @Inject() private hostsService!: HostsService;
  @Inject() private i18nService!: I18nService;

  get protocol() {
    return schemeOf(this.hostsService.quillmarch);
  }

  /** A page of the main web site; the path begins with a slash. */
  getQuillmarchPage(path: string) {
    return this.protocol + this.hostsService.quillmarch + path;
  }

  getQuillmarchApi(endpoint: string) {
    return this.getQuillmarchPage(`/api/v5/tarvo/${endpoint}`);
  }

  /** Where users log in or sign up with a platform, or with "qmid". `more` are parameters with their "&". */
  getLoginPage(provider: string, { page = 'login', scope = '', more = '' } = {}) {
    const query = `_=${Date.now()}&skip_splash=true&external=${shellId}&${provider}&force_verify`;
    return this.getQuillmarchPage(
      `/tarvo/${page}?${query}${scope && `&scope=${scope}`}&origin=tarvo${more}`,
    );
  }

  /** Where an account is linked to the one with this token. */
  getMergePage(provider: string, apiToken: string | undefined) {
    return this.getQuillmarchPage(`/tarvo/merge/${apiToken}/${provider}_account`);
  }

  /** Where the user manages the linked platforms. */
  get platformSettingsPage() {
    return this.getQuillmarchPage('/dashboard#/settings/account-settings/platforms');
  }

  /** The help centre in the user's language. */
  get supportLink() {
    return getAddress('helpCenter', `/hc/${this.i18nService.state.locale.toLowerCase()}`);
  }
}
