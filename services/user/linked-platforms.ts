import { Inject } from 'services/core';
import type { UsageStatisticsService } from 'services/usage-statistics';
import type { UserService } from '.';
import { type LinkedPlatforms, toPlatformAuth } from './answers';
import { twitchNotice } from './notices';

/** The service knows nothing of Instagram. */
const knownPlatforms = [
  'facebook',
  'twitch',
  'youtube',
  'tiktok',
  'trovo',
  'kick',
  'twitter',
] as const;

/** Brings the record in line with what the maker's service knows of the account. */
export class LinkedPlatformsUpdate {
  @Inject() private usageStatisticsService!: UsageStatisticsService;
  @Inject('UserService') private user!: UserService;

  /** True when the service demands a new login. */
  async run(): Promise<true | undefined> {
    const isCurrent = this.user.watchAccount();
    const answer = await this.user.fetchLinkedPlatforms();
    if (!answer || !isCurrent()) return undefined;

    const twitchError = answer.twitch_account?.validation_error;
    if (twitchError) {
      this.usageStatisticsService.recordAnalyticsEvent('TwitchCredentialsAlert', twitchError);
      void this.user.reauthenticate(true, twitchNotice(twitchError === 'missing_scope'));
      return undefined;
    }
    this.takeUser(answer);
    this.takePlatforms(answer);
    return answer.force_login_required ? true : undefined;
  }

  private takeUser({
    user_id,
    created_at,
    widget_token,
    quillmarch_account: qmid,
  }: LinkedPlatforms) {
    const { user } = this;
    if (user_id) {
      user.writeUserIdFile(user_id);
      user.SET_USER(user_id, created_at);
    }
    if (widget_token && widget_token !== user.state.auth?.widgetToken) {
      user.SET_WIDGET_TOKEN(widget_token);
    }
    if (qmid) user.SET_QMID({ id: qmid.platform_id, username: qmid.platform_name });
    else user.UNLINK_QMID();
  }

  private takePlatforms(answer: LinkedPlatforms) {
    const { user } = this;
    const { platforms, primaryPlatform } = user.state.auth ?? {};
    for (const type of knownPlatforms) {
      const account = answer[`${type}_account`];
      if (account) user.UPDATE_PLATFORM(toPlatformAuth(type, account, platforms?.[type]));
      else if (type !== primaryPlatform) user.UNLINK_PLATFORM(type);
    }
  }
}
