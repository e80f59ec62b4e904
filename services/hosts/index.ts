import { Inject, Service } from 'services/core';
import type { I18nService } from 'services/i18n';
import { Utils } from 'services/utils';
import { getAddress, getHost, schemeOf } from './addresses';

export { getAddress } from './addresses';

/** The maker's hosts for the servers that this run uses: the real ones, the beta or local ones. */
export class HostsService extends Service {
  get quillmarch() {
    if (Utils.shouldUseLocalHost()) return getHost('localQuillmarch');
    return getHost(Utils.shouldUseBeta() ? 'betaQuillmarch' : 'quillmarch');
  }

  /** With its scheme. */
  get io() {
    if (Utils.shouldUseLocalHost()) return `http://io.${getHost('localQuillmarch')}:4567`;
    return getAddress(Utils.shouldUseBeta() ? 'betaQuillmarch' : 'io');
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

  /** The help centre in the user's language. */
  get supportLink() {
    return getAddress('helpCenter', `/hc/${this.i18nService.state.locale.toLowerCase()}`);
  }
}
