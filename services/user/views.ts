import { Inject, ViewHandler } from 'services/core';
import { hasHost } from 'services/hosts/addresses';
import type { PlatformName } from 'services/platforms/platform-names';
import type { SettingsService } from 'services/settings';
import type { StreamSettingsService } from 'services/settings/streaming';
import type { UserService } from '.';
import { AccountPages } from './pages';
import { EAuthProcessState, type UserState } from './records';

export class UserViews extends ViewHandler<UserState> {
  @Inject() private settingsService!: SettingsService;
  @Inject() private streamSettingsService!: StreamSettingsService;
  @Inject() private userService!: UserService;

  get auth() {
    return this.state.auth;
  }

  get isLoggedIn() {
    return Boolean(this.auth?.widgetToken) && this.state.loginValidated;
  }

  /** A login or a link is under way, and the record may lack platforms until its end. */
  get isAuthLoading() {
    return this.state.authProcessState === EAuthProcessState.Loading;
  }

  /** No login can succeed. What needs no account is open then, and what leads only to a login isn't shown. */
  get hasNoService() {
    return !this.auth && !hasHost('quillmarch');
  }

  /** The user has a QMID, and is still to choose the primary platform. */
  get isPartialQMAuth() {
    return this.hasQMID && !this.auth?.primaryPlatform;
  }

  get hasQMID() {
    return Boolean(this.auth?.qmid);
  }

  /** The record of the primary platform. */
  get platform() {
    const primary = this.auth?.primaryPlatform;
    return primary ? this.platforms?.[primary] : undefined;
  }

  get platforms() {
    return this.isLoggedIn ? this.auth?.platforms : undefined;
  }

  /** Also before the login counts. */
  get linkedPlatforms() {
    return Object.keys(this.auth?.platforms ?? {}) as PlatformName[];
  }

  get isTwitchAuthed() {
    return this.isPrimary('twitch');
  }

  get isFacebookAuthed() {
    return this.isPrimary('facebook');
  }

  get isYoutubeAuthed() {
    return this.isPrimary('youtube');
  }

  /** The stream goes to Twitch, by the account or by the user's own target. */
  get isTwitchAuthedAndActive() {
    if (this.streamSettingsService.protectedModeEnabled) return this.isTwitchAuthed;
    return this.settingsService.views.streamPlatform === 'Twitch';
  }

  appStoreUrl(params: { appId?: string; type?: string } = {}) {
    return new AccountPages().appStore(params.appId, params.type);
  }

  setPrimaryPlatform(platform: PlatformName) {
    this.userService.actions.setPrimaryPlatform(platform);
  }

  private isPrimary(platform: PlatformName) {
    return this.isLoggedIn && this.auth?.primaryPlatform === platform;
  }
}
