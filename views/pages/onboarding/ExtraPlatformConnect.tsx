import { Button } from 'antd';
import { useState } from 'react';
import { getAddress, getIngestServer } from 'services/hosts/addresses';
import { $t } from 'services/i18n';
import { openExternal } from 'shell/client/external';
import { Services } from 'views/services';
import { Form, TextInput } from 'views/shared/inputs';
import PlatformLogo from 'views/shared/PlatformLogo';
import { useModule } from 'views/store';
import styles from './Connect.module.css';
import { ConnectFrame } from './ConnectFrame';
import { OnboardingModule } from './onboarding-module';

const extraPlatforms = {
  dlive: { name: 'DLive', ingest: 'dliveIngest', help: 'dliveHelp' },
  nimotv: { name: 'Nimo.TV', ingest: 'nimotvIngest', help: 'nimotvWeb' },
} as const;

export type ExtraPlatform = keyof typeof extraPlatforms;

interface ExtraPlatformConnectProps {
  platform: ExtraPlatform;
  onBack(): void;
}

/** These platforms have no login: the user stays logged out, and streams there with a key. */
export function ExtraPlatformConnect({ platform, onBack }: ExtraPlatformConnectProps) {
  const { next } = useModule(OnboardingModule);
  const [key, setKey] = useState('');
  const { name, ingest, help } = extraPlatforms[platform];

  function finish() {
    const server = getIngestServer(ingest);
    Services.StreamSettingsService.setSettings({ key, streamType: 'rtmp_custom', server });
    next();
  }

  return (
    <ConnectFrame>
      <div>
        <p>
          <PlatformLogo platform={platform} size={64} />
        </p>
        <h1>{$t('Connect to %{platform}', { platform: name })}</h1>
        {$t('Enter your stream key.')}&nbsp;
        <button
          type="button"
          className={`link ${styles.inlineLink}`}
          onClick={() => openExternal(getAddress(help, '/'))}
        >
          {$t('View help docs')}
        </button>
      </div>
      <Form layout="vertical" className={styles.form}>
        <TextInput
          label={$t('Stream Key')}
          value={key}
          onChange={setKey}
          uncontrolled={false}
          isPassword
          autoFocus
        />
      </Form>
      <Button type="primary" size="large" disabled={!key.trim()} onClick={finish}>
        {$t('Finish')}
      </Button>
      <div className={styles.links}>
        <button type="button" className="link" onClick={onBack}>
          {$t('Back')}
        </button>
        <button type="button" className="link" onClick={() => next()}>
          {$t('Skip')}
        </button>
      </div>
    </ConnectFrame>
  );
}
