import { $t } from 'services/i18n';
import { EPlatformCallResult, getPlatformService, type PlatformName } from 'services/platforms';
import { EAuthProcessState, givenUp } from 'services/user';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { ConnectButton } from 'views/shared/ConnectButton';
import PlatformLogo from 'views/shared/PlatformLogo';
import { showAuthFailure, startPlatformAuth } from 'views/shared/platform-auth';
import styles from './PlatformMerge.module.css';

interface PlatformMergeParams {
  platform?: PlatformName;
  /** The user comes from the highlighter, and returns there. */
  highlighter?: boolean;
}

async function mergePlatform(platform: PlatformName, highlighter = false) {
  const { NavigationService, StreamSettingsService, WindowsService } = Services;
  try {
    const result = await startPlatformAuth(platform, true);
    if (result === givenUp) return;
    if (result === EPlatformCallResult.Error) {
      WindowsService.actions.setWindowOnTop('main');
      await showAuthFailure(true);
    } else if (highlighter) {
      return NavigationService.actions.navigate('Highlighter');
    } else {
      StreamSettingsService.actions.setSettings({ protectedModeEnabled: true });
    }
  } catch (error) {
    console.error('A platform could not be linked:', error);
    WindowsService.actions.setWindowOnTop('main');
  }
  NavigationService.actions.navigate('Studio');
}

/** Links one more platform to the account. */
export default function PlatformMerge({ params }: { params: PlatformMergeParams }) {
  const { platform, highlighter } = params;
  const loading = useStoreState(
    () => Services.UserService.state.authProcessState === EAuthProcessState.Loading,
  );
  if (!platform) throw new Error('Platform should be provided for PlatformMerge');
  const platformName = getPlatformService(platform).displayName;
  return (
    <div className={styles.page}>
      <PlatformLogo platform={platform} size={64} />
      <h1>{$t('Connect %{platformName}', { platformName })}</h1>
      <p>
        {$t('Connect %{platformName} to Quillmarch.', { platformName })}
        <br />
        {$t('All of your scenes, sources, and settings will be preserved.')}
      </p>
      <ConnectButton
        platform={platform}
        size="large"
        loading={loading}
        disabled={loading}
        onClick={() => mergePlatform(platform, highlighter)}
      />
    </div>
  );
}
