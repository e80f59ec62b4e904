import { $t } from 'services/i18n';
import { EPlatformCallResult, type PlatformName } from 'services/platforms';
import { type AuthResult, EAuthProcessState, givenUp } from 'services/user';
import { explainTwitchRefusal } from 'services/user/notices';
import { Services } from 'views/services';
import { showMessageBox } from 'views/shared/modals';
import { showAuthFailure, startPlatformAuth } from 'views/shared/platform-auth';

/** After these the step stays. */
const failures: AuthResult[] = [
  givenUp,
  EPlatformCallResult.Error,
  EPlatformCallResult.TwitchTwoFactor,
];

/** Tells the user of a failure. What was given up needs no word. */
async function explain(result: AuthResult, merge = false) {
  if (result === EPlatformCallResult.TwitchTwoFactor) {
    await explainTwitchRefusal(Services.TwitchService.state.keyRefusal);
  }
  if (result === EPlatformCallResult.Error) await showAuthFailure(merge);
}

/** The ways into an account, as the steps offer them. */
export class LoginModule {
  get isRelog() {
    return Services.UserService.state.isRelog;
  }

  get loading() {
    return Services.UserService.state.authProcessState === EAuthProcessState.Loading;
  }

  get authInProgress() {
    return Services.UserService.state.authProcessState === EAuthProcessState.InProgress;
  }

  get isPartialQMAuth() {
    return Services.UserService.views.isPartialQMAuth;
  }

  async authPlatform(platform: PlatformName | 'quillmarch', onSuccess: () => void, merge = false) {
    Services.UsageStatisticsService.actions.recordAnalyticsEvent('PlatformLogin', platform);
    if (platform === 'quillmarch') return this.authQMID(onSuccess);
    const result = await startPlatformAuth(platform, merge);
    if (failures.includes(result)) await explain(result, merge);
    else onSuccess();
  }

  async authQMID(onSuccess: () => void, signup = false) {
    try {
      const result = await Services.UserService.actions.return.startQMAuth({ signup });
      if (result === EPlatformCallResult.Success) onSuccess();
      else await explain(result);
    } catch (error) {
      console.error(signup ? 'Signup Error: ' : 'Onboarding Authentication Error: ', error);
    }
  }

  /** Without a platform, the user is logged out. */
  async finishQMAuth(primaryPlatform?: PlatformName) {
    const result = await Services.UserService.actions.return.finishQMAuth(primaryPlatform);
    if (result === EPlatformCallResult.TwitchScopeMissing) {
      await showMessageBox({
        type: 'warning',
        title: $t('Twitch Error'),
        message: $t(
          'Quillmarch requires additional permissions from your Twitch account. Please log in with Twitch to continue.',
        ),
        buttons: [$t('Refresh Login')],
        cancelId: 0,
      });
      await this.authPlatform('twitch', () => {}, true);
    } else {
      await explain(result);
    }
    return result;
  }
}
