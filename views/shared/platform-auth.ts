import { $t } from 'services/i18n';
import { externalAuthPlatforms, type PlatformName } from 'services/platforms';
import { EAuthProcessState } from 'services/user';
import { Services } from 'views/services';
import { alertAsync } from './modals';

/** Logs in with a platform, or links it (`merge`), in the browser or in a window as it needs. */
export function startPlatformAuth(platform: PlatformName, merge: boolean) {
  const mode = externalAuthPlatforms.includes(platform) ? 'external' : 'internal';
  return Services.UserService.actions.return.startAuth(platform, mode, merge);
}

/** Not while a login waits in the browser: its tab may be closed, and nobody would tell us. */
export const isAuthBusy = () =>
  Services.UserService.state.authProcessState !== EAuthProcessState.Idle;

/** Says why the last login, or link (`merge`), has ended in `Error`. */
export function showAuthFailure(merge: boolean) {
  if (Services.UserService.state.authFailure !== 'refused') {
    return alertAsync(
      $t('The connection to the Quillmarch online service failed. Please try again.'),
    );
  }
  return alertAsync(
    merge
      ? $t(
          'This account is already linked to another Quillmarch Account. Please use a different account.',
        )
      : $t('The login was refused. Please try again, or use a different account.'),
  );
}
