import { Button } from 'antd';
import { useEffect, useState } from 'react';
import { $t } from 'services/i18n';
import { useSubscription } from 'views/hooks/timing';
import { Services } from 'views/services';
import { useModule } from 'views/store';
import common from './Common.module.css';
import styles from './MacPermissions.module.css';
import { OnboardingModule } from './onboarding-module';

const Permission = (props: { icon: string; name: string; isGranted: boolean }) => (
  <li>
    <i className={props.icon} aria-hidden />
    <span>{props.name}</span>
    {props.isGranted && <i className="icon-check" role="img" aria-label={$t('Granted')} />}
  </li>
);

export function MacPermissions() {
  const { MacPermissionsService } = Services;
  const { next } = useModule(OnboardingModule);
  const [{ micPermission, webcamPermission }, setPermissions] = useState(() =>
    MacPermissionsService.getPermissionsStatus(),
  );
  useSubscription(MacPermissionsService.permissionsUpdated, setPermissions);
  useEffect(() => void Services.MacPermissionsService.requestPermissions(), []);

  return (
    <div className={common.column}>
      <h1 className={common.titleContainer}>{$t('Grant Permissions')}</h1>
      <p className={common.subtitleContainer}>
        {$t(
          'Quillmarch needs additional permissions. Grant permissions in the pop-up dialogs to continue.',
        )}
      </p>
      <div className={styles.panel}>
        <ul>
          <Permission icon="icon-mic" name={$t('Microphone')} isGranted={micPermission} />
          <Permission icon="icon-webcam" name={$t('Webcam')} isGranted={webcamPermission} />
        </ul>
        <Button
          type="primary"
          shape="round"
          size="large"
          disabled={!micPermission || !webcamPermission}
          onClick={() => next()}
        >
          {$t('Continue')}
        </Button>
      </div>
    </div>
  );
}
