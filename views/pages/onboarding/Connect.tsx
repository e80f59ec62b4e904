import { useContext, useEffect, useRef, useState } from 'react';
import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { isAuthBusy } from 'views/shared/platform-auth';
import { useModule } from 'views/store';
import { ConnectFrame } from './ConnectFrame';
import { type ExtraPlatform, ExtraPlatformConnect } from './ExtraPlatformConnect';
import { LoginPanel } from './LoginPanel';
import { OnboardingModule } from './onboarding-module';
import { Signup } from './Signup';
import { SkipContext, skipByDefault } from './skip-context';

/** The step in which the user logs in, signs up, or gives a stream key. */
export function Connect() {
  const { isLogin, next } = useModule(OnboardingModule);
  const [isSignup, setIsSignup] = useState(!isLogin);
  const [extraPlatform, setExtraPlatform] = useState<ExtraPlatform>();
  const holder = useContext(SkipContext);

  const isShown = useRef(false);

  useEffect(() => {
    isShown.current = true;
    holder.onSkip = () => {
      if (isAuthBusy()) return undefined;
      next();
      return false;
    };
    return () => {
      isShown.current = false;
      holder.onSkip = skipByDefault;
    };
  }, [holder, next]);

  function afterLogin() {
    Services.OnboardingService.actions.setExistingCollections();
    // A login in the browser can end after the user has skipped to another step.
    if (isShown.current) next();
  }

  function chooseExtraPlatform(platform: ExtraPlatform) {
    Services.UsageStatisticsService.actions.recordAnalyticsEvent('PlatformLogin', platform);
    setExtraPlatform(platform);
  }

  if (extraPlatform) {
    return (
      <ExtraPlatformConnect platform={extraPlatform} onBack={() => setExtraPlatform(undefined)} />
    );
  }
  return (
    <ConnectFrame title={isSignup ? $t('Sign Up') : $t('Log In')}>
      {isSignup ? (
        <Signup onSignupLinkClick={() => setIsSignup(false)} onSuccess={afterLogin} />
      ) : (
        <LoginPanel
          onSuccess={afterLogin}
          onExtraPlatform={chooseExtraPlatform}
          onSignupLinkClick={() => setIsSignup(true)}
        />
      )}
    </ConnectFrame>
  );
}
