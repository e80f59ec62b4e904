import { Inject, ViewHandler } from 'services/core';
import type { UserService } from 'services/user';
import type { DestinationType, FacebookGoLiveSettings, FacebookState } from './records';

export class FacebookView extends ViewHandler<FacebookState> {
  @Inject() private userService!: UserService;

  get oauthToken() {
    return this.userService.state.auth?.platforms?.facebook?.token;
  }

  getPage(id?: string) {
    return this.state.facebookPages.find(page => page.id === id) ?? null;
  }

  getGroup(id?: string) {
    return this.state.facebookGroups.find(group => group.id === id) ?? null;
  }

  getDestinationId(settings: FacebookGoLiveSettings = this.state.settings): string {
    const ids = { me: 'me', page: settings.pageId, group: settings.groupId };
    return ids[settings.destinationType] ?? '';
  }

  /** What a form offers: the first page in the place of one that is away, and the timeline where there is none. */
  findDestination(): Partial<FacebookGoLiveSettings> {
    const { facebookPages, facebookGroups, isPrepopulated, settings } = this.state;
    if (!isPrepopulated) return {};
    const pageId = (this.getPage(settings.pageId) ?? facebookPages[0])?.id ?? '';
    const groupId = (this.getGroup(settings.groupId) ?? facebookGroups[0])?.id ?? '';
    const hasOne = this.getDestinationId({ ...settings, pageId, groupId }) !== '';
    return { pageId, groupId, destinationType: hasOne ? settings.destinationType : 'me' };
  }

  /** A page has a token of its own. Empty for one that the user doesn't manage. */
  getDestinationToken(type?: DestinationType, id?: string): string {
    if ((type || this.state.settings.destinationType) !== 'page') return this.oauthToken ?? '';
    return this.getPage(id || this.getDestinationId())?.access_token ?? '';
  }
}
