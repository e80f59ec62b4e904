import { InitAfter, Inject, mutation, PersistentStatefulService, ViewHandler } from 'services/core';
import type { UrlService } from 'services/hosts';
import type { I18nService } from 'services/i18n';
import { getPlatformService } from 'services/platforms';
import { requestMaker } from 'services/platforms/account-requests';
import { withQuery } from 'services/platforms/endpoints';
import type { UserService } from 'services/user';
import { runLoginWindow } from 'services/user/login-window';
import { warnOfFailure } from 'util/requests';

interface TwitterState {
  linked: boolean;
  /** These two of the personal site that the maker hosts. */
  creatorSiteOnboardingComplete: boolean;
  creatorSiteUrl: string;
  screenName: string;
  tweetWhenGoingLive: boolean;
}

interface TwitterStatus {
  linked?: boolean;
  cs_url?: string;
  screen_name?: string;
}

export class TwitterView extends ViewHandler<TwitterState> {
  @Inject() private userService!: UserService;

  /** For a post that shares the stream. Empty until the maker has told the site's address. */
  get url(): string {
    const { creatorSiteOnboardingComplete, creatorSiteUrl } = this.state;
    const isSiteReady = creatorSiteOnboardingComplete && creatorSiteUrl;
    const platform = this.userService.state.auth?.primaryPlatform;
    if (!isSiteReady && (platform === 'twitch' || platform === 'trovo')) {
      return getPlatformService(platform).streamPageUrl ?? '';
    }
    return creatorSiteUrl && `${creatorSiteUrl}/home`;
  }
}

/** The link to X for posts. Streaming there has a link of its own: `TwitterPlatformService`. */
@InitAfter('UserService')
export class TwitterService extends PersistentStatefulService<TwitterState> {
  static override defaultState: TwitterState = {
    linked: false,
    creatorSiteOnboardingComplete: false,
    creatorSiteUrl: '',
    screenName: '',
    tweetWhenGoingLive: false,
  };

  @Inject() private i18nService!: I18nService;
  @Inject() private urlService!: UrlService;
  @Inject() private userService!: UserService;

  private linkWindow?: AbortController;

  override get views() {
    return new TwitterView(this.state);
  }

  override init() {
    super.init();
    this.userService.userLogout.subscribe(() => {
      this.linkWindow?.abort();
      this.RESET_TWITTER_STATUS();
    });
  }

  linkTwitterUrl() {
    return withQuery(this.urlService.getQuillmarchPage('/tarvo/twitter/link'), {
      oauth_token: this.userService.apiToken,
      l: this.i18nService.state.locale,
    });
  }

  async openLinkTwitterDialog() {
    if (this.linkWindow) return;
    this.linkWindow = new AbortController();
    const { signal } = this.linkWindow;
    const result = await runLoginWindow({
      address: this.linkTwitterUrl(),
      // Nothing opens it again, so its cookies are not kept.
      partition: crypto.randomUUID(),
      size: { width: 600, height: 800 },
      read: address => {
        const shown = this.parseTwitterResultFromUrl(address);
        return shown ? { hasFailed: !shown.success } : undefined;
      },
      signal,
    }).catch(failure => {
      if (!signal.aborted) warnOfFailure('The page that links X could not be shown', failure);
    });
    this.linkWindow = undefined;
    if (result) await this.getTwitterStatus();
  }

  parseTwitterResultFromUrl(address: string): false | { success: boolean } {
    const query = URL.parse(address)?.searchParams;
    return query?.get('twitter') ? { success: Boolean(query.get('success')) } : false;
  }

  async getTwitterStatus() {
    const status = await this.fetchTwitterStatus();
    if (status) this.SET_TWITTER_STATUS(status);
  }

  fetchTwitterStatus() {
    return requestMaker<TwitterStatus | null>('twitter/status').catch(failure =>
      warnOfFailure('Error fetching Twitter status', failure),
    );
  }

  async unlinkTwitter() {
    this.RESET_TWITTER_STATUS();
    await requestMaker('twitter/unlink').catch(failure =>
      warnOfFailure('Error unlinking Twitter', failure),
    );
  }

  setTweetPreference(isWanted: boolean) {
    this.SET_TWEET_PREFERENCE(isWanted);
  }

  setQuillmarchUrl(isSiteReady: boolean) {
    this.SET_QUILLMARCH_URL(isSiteReady);
  }

  @mutation()
  SET_TWITTER_STATUS(status: TwitterStatus) {
    this.state.linked = status.linked ?? false;
    this.state.creatorSiteUrl = status.cs_url ?? '';
    this.state.screenName = status.screen_name ?? '';
  }

  @mutation()
  SET_TWEET_PREFERENCE(isWanted: boolean) {
    this.state.tweetWhenGoingLive = isWanted;
  }

  @mutation()
  SET_QUILLMARCH_URL(isSiteReady: boolean) {
    this.state.creatorSiteOnboardingComplete = isSiteReady;
  }

  @mutation()
  RESET_TWITTER_STATUS() {
    Object.assign(this.state, TwitterService.defaultState);
  }
}
