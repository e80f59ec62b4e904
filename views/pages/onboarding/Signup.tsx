import { $t } from 'services/i18n';
import { PlatformButton } from 'views/shared/PlatformButton';
import { Translate } from 'views/shared/Translate';
import { useModule } from 'views/store';
import { LoginModule } from './login-module';
import { PanelSwitch } from './PanelSwitch';
import styles from './Signup.module.css';

interface SignupProps {
  onSignupLinkClick(): void;
  onSuccess(): void;
}

export function Signup({ onSignupLinkClick, onSuccess }: SignupProps) {
  const { authQMID } = useModule(LoginModule);
  return (
    <>
      <div className={styles.signupSubtitle}>
        {$t(
          'Create an account to unlock the most useful features like Streaming, Themes, Highlighter, App Store, Pairview and more!',
        )}
      </div>
      <PlatformButton platform="quillmarch" onClick={() => authQMID(onSuccess, true)}>
        <Translate message={$t('Create a <span>Quillmarch ID</span>')}>
          <b slot="span" />
        </Translate>
      </PlatformButton>
      <div className={styles.signupTextContainer}>
        <PanelSwitch
          message={$t('Already have an account? <span>Login</span>')}
          onClick={onSignupLinkClick}
        />
      </div>
    </>
  );
}
