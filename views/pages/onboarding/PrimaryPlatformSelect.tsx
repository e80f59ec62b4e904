import { Button } from 'antd';
import { useEffect, useEffectEvent, useState } from 'react';
import { $t } from 'services/i18n';
import { EPlatformCallResult, getPlatformService, type PlatformName } from 'services/platforms';
import type { AuthResult } from 'services/user';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { Form, ListInput } from 'views/shared/inputs';
import { confirmAsync } from 'views/shared/modals';
import PlatformLogo from 'views/shared/PlatformLogo';
import { useModule } from 'views/store';
import styles from './Connect.module.css';
import { ConnectFrame } from './ConnectFrame';
import { LoginModule } from './login-module';
import { OnboardingModule } from './onboarding-module';

type Complete = (primary?: PlatformName) => Promise<void>;

const refusals: AuthResult[] = [EPlatformCallResult.Error, EPlatformCallResult.TwitchTwoFactor];

const listOrder = ['twitch', 'youtube', 'facebook', 'trovo', 'twitter', 'tiktok', 'kick'] as const;
const buttonOrder = [
  'twitch',
  'youtube',
  'tiktok',
  'kick',
  'facebook',
  'twitter',
  'trovo',
] as const;

/** Ends a login with a Quillmarch ID: the first platform that is linked becomes the primary one. */
export function PrimaryPlatformSelect() {
  const { isLogin, heldStep, setHeldStep } = useModule(OnboardingModule);
  const { finishQMAuth } = useModule(LoginModule);
  const linked = useStoreState(() => Services.UserService.views.linkedPlatforms);

  const complete: Complete = async primary => {
    if (heldStep) return;
    setHeldStep('PrimaryPlatformSelect');
    let isLeaving = false;
    try {
      const result = await finishQMAuth(primary);
      // After a failure the login is offered again.
      isLeaving = isLogin && !refusals.includes(result);
    } finally {
      if (isLeaving) Services.OnboardingService.actions.finish();
      else setHeldStep(null);
    }
  };

  const completeWith = useEffectEvent(complete);
  const first = linked.at(0);
  useEffect(() => {
    if (first) void completeWith(first);
  }, [first]);

  if (!first) return <FirstPlatform complete={complete} />;
  return <Choice linked={linked} isBusy={heldStep !== null} complete={complete} />;
}

function Choice(props: { linked: PlatformName[]; isBusy: boolean; complete: Complete }) {
  const { linked, isBusy, complete } = props;
  const offered = listOrder.filter(platform => linked.includes(platform));
  const [selected, setSelected] = useState<PlatformName | undefined>(offered[0]);
  const title = $t('Select a Primary Platform');
  return (
    <ConnectFrame title={title}>
      <p>
        {$t(
          'Your Quillmarch account has multiple connected content platforms. Please select the primary platform you will be streaming to using Quillmarch Rirevur.',
        )}
      </p>
      <Form layout="vertical" className={styles.form}>
        <ListInput
          aria-label={title}
          value={selected}
          onChange={setSelected}
          options={offered.map(value => ({
            value,
            label: getPlatformService(value).displayName,
            image: <PlatformLogo platform={value} size="small" />,
          }))}
          hasImage
        />
      </Form>
      <Button
        type="primary"
        size="large"
        loading={isBusy}
        disabled={isBusy || !selected}
        onClick={() => complete(selected)}
      >
        {$t('Continue')}
      </Button>
    </ConnectFrame>
  );
}

function FirstPlatform({ complete }: { complete: Complete }) {
  const { loading, authInProgress, authPlatform } = useModule(LoginModule);

  // TikTok and Kick are linked on the web site, whose events reach only a user who is logged in.
  useEffect(() => {
    const refresh = () => Services.UserService.actions.updateLinkedPlatforms();
    window.addEventListener('focus', refresh);
    return () => window.removeEventListener('focus', refresh);
  }, []);

  async function skip() {
    const isConfirmed = await confirmAsync({
      title: $t('Log Out?'),
      content: $t(
        'Quillmarch Rirevur requires that you have a connected platform account in order to use all of its features. By skipping this step, you will be logged out and some features may be unavailable.',
      ),
      okText: $t('Log Out'),
    });
    if (isConfirmed) await complete();
  }

  return (
    <ConnectFrame title={$t('Connect a Content Platform')}>
      <div>
        {$t(
          'Quillmarch Rirevur requires you to connect a content platform to your Quillmarch account',
        )}
      </div>
      <div className={styles.signupButtons}>
        {buttonOrder.map(platform => (
          <Button
            key={platform}
            shape="circle"
            className={`button--${platform} ${styles.loginButton}`}
            title={getPlatformService(platform).displayName}
            aria-label={getPlatformService(platform).displayName}
            disabled={loading || authInProgress}
            // Its place in the account's record ends the step.
            onClick={() => authPlatform(platform, () => {}, true)}
          >
            {loading ? (
              <i className="fas fa-spinner fa-spin" aria-hidden />
            ) : (
              <PlatformLogo platform={platform} size="medium" nocolor />
            )}
          </Button>
        ))}
      </div>
      <div className={styles.links}>
        <button type="button" className="link" onClick={skip}>
          {$t('Skip')}
        </button>
      </div>
    </ConnectFrame>
  );
}
