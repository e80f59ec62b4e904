import { firstValueFrom } from 'rxjs';
import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { NavigationService } from 'services/navigation';
import type { SettingsService } from 'services/settings';
import type { SocketEvent } from 'services/websocket';
import type { WindowsService } from 'services/windows';
import { warnOfFailure } from 'util/requests';
import { settlesWithin } from 'util/time';
import type { UserService } from '.';
import { isPlatformName } from './answers';

/** Also on a busy machine the settings window has shown its page by then. */
const longestOpening = 10_000;

/** Follows what the user does to the account on the maker's web site. */
export class AccountEvents {
  @Inject() private navigationService!: NavigationService;
  @Inject() private settingsService!: SettingsService;
  @Inject('UserService') private user!: UserService;
  @Inject() private windowsService!: WindowsService;

  async handle({ type, message }: SocketEvent) {
    if (type === 'qmid.force_logout') await this.forceLogout();
    if (type === 'account_merged') await this.refresh(true);
    if (type === 'account_unlinked') await this.refresh(false);
    if (type === 'account_merge_error') await this.tell(false, $t('Account merge error'));
    if (type === 'account_permissions_required') {
      const platform = String((message as { platform?: string }[])?.[0]?.platform).split('_')[0];
      if (isPlatformName(platform)) this.user.startChatAuth(platform);
    }
  }

  async showStreamSettingsIfNeeded() {
    if (this.windowsService.state.child.isShown) return;
    const isListening = firstValueFrom(this.user.linksPageOpened);
    this.settingsService.showSettings('Stream');
    await settlesWithin(longestOpening, isListening);
  }

  private async forceLogout() {
    const isCurrent = this.user.watchAccount();
    // The tokens are void, whether or not the service hears that we know.
    await this.user
      .clearForceLoginStatus()
      .catch(failure => warnOfFailure('Error forcing relog', failure));
    if (!isCurrent()) return;
    await this.user.reauthenticate(false, {
      message: $t(
        "You've merged a Quillmarch ID to your account, please log back in to ensure you have the right credentials.",
      ),
    });
  }

  private async refresh(isMerged: boolean) {
    if (!this.user.isLoggedIn) return;
    const isCurrent = this.user.watchAccount();
    await this.user.updateLinkedPlatforms();
    if (!isCurrent()) return;
    const { currentPage, params } = this.navigationService.state;
    // With an overlay that page has a step left.
    if (isMerged && currentPage === 'PlatformMerge' && !params.overlayUrl) {
      this.navigationService.navigate('Studio');
    }
    await this.tell(
      true,
      isMerged ? $t('Successfully merged account') : $t('Successfully unlinked account'),
    );
  }

  private async tell(success: boolean, message: string) {
    await this.showStreamSettingsIfNeeded();
    this.windowsService.setWindowOnTop('all');
    this.user.refreshedLinkedAccounts.next({ success, message });
  }
}
