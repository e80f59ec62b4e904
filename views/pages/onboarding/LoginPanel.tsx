import { $t } from 'services/i18n';
import { type PlatformName, platformLabels } from 'services/platforms';
import { PlatformButton, PlatformIconButton } from 'views/shared/PlatformButton';
import { Translate } from 'views/shared/Translate';
import { useModule } from 'views/store';
import styles from './Connect.module.css';
import type { ExtraPlatform } from './ExtraPlatformConnect';
import { LoginModule } from './login-module';
import { OnboardingModule } from './onboarding-module';
import { PanelSwitch } from './PanelSwitch';

interface LoginPanelProps {
  onSuccess(): void;
  onExtraPlatform(platform: ExtraPlatform): void;
  onSignupLinkClick(): void;
}

const forStreaming: PlatformName[] = ['twitch', 'youtube', 'tiktok', 'kick', 'facebook', 'twitter'];
const forRecording: PlatformName[] = ['youtube'];
const extraPlatforms = [
  ['dlive', 'Dlive'],
  ['nimotv', 'NimoTV'],
] as const;

export function LoginPanel({ onSuccess, onExtraPlatform, onSignupLinkClick }: LoginPanelProps) {
  const { isRecordingModeEnabled } = useModule(OnboardingModule);
  const { isRelog, loading, authInProgress, authPlatform } = useModule(LoginModule);
  const progress = { loading, disabled: loading || authInProgress };

  const drawButton = (platform: PlatformName | 'quillmarch', label: string) => (
    <PlatformButton
      key={platform}
      platform={platform}
      {...progress}
      onClick={() => authPlatform(platform, onSuccess)}
    >
      <Translate message={$t('Log in with <span>%{platform}</span>', { platform: label })}>
        <b slot="span" />
      </Translate>
    </PlatformButton>
  );

  const drawIcon = (platform: 'trovo' | ExtraPlatform, label: string, onClick: () => void) => (
    <PlatformIconButton
      key={platform}
      platform={platform}
      title={$t('Log in with %{platform}', { platform: label })}
      {...progress}
      onClick={onClick}
    />
  );

  return (
    <>
      {isRelog ? (
        <h3 className={styles.relog}>
          {$t(
            'Your login has expired. Please reauthenticate to continue using Quillmarch Rirevur.',
          )}
        </h3>
      ) : (
        <p>{$t('Log in with email/password')}</p>
      )}
      <div className={styles.quillmarchPlatformContainer}>
        {drawButton('quillmarch', 'Quillmarch ID')}
      </div>
      <div>
        <p>{$t('Log in with a platform')}</p>
        <div className={styles.thirdPartyPlatformsContainer}>
          {(isRecordingModeEnabled ? forRecording : forStreaming).map(platform =>
            drawButton(platform, platformLabels(platform)),
          )}
        </div>
      </div>
      <div className={styles.extraPlatformsContainer}>
        {!isRecordingModeEnabled &&
          drawIcon('trovo', platformLabels('trovo'), () => authPlatform('trovo', onSuccess))}
        {extraPlatforms.map(([name, label]) => drawIcon(name, label, () => onExtraPlatform(name)))}
      </div>
      <div className={styles.signupLinkContainer}>
        <PanelSwitch
          message={$t("Don't have an account yet? <span>Sign up</span>")}
          onClick={onSignupLinkClick}
        />
      </div>
    </>
  );
}
