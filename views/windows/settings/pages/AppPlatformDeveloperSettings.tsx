import { Alert, Button, Flex } from 'antd';
import { useState } from 'react';
import { $t } from 'services/i18n';
import { describeFailure } from 'util/requests';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { FileInput, TextInput } from 'views/shared/inputs';
import { ObsSettingsSection } from '../ObsSettingsSection';

/** Loads an app from its developer's folder. */
export function AppPlatformDeveloperSettings() {
  const { PlatformAppsService } = Services;
  const apps = PlatformAppsService.actions.return;
  const app = useStoreState(() => PlatformAppsService.views.unpackedApp);
  const [appPath, setAppPath] = useState(app?.appPath ?? '');
  const [appToken, setAppToken] = useState(app?.appToken ?? '');
  const [fault, setFault] = useState<string>();
  const [isBusy, setBusy] = useState(false);

  async function follow(work: Promise<string | undefined>) {
    setBusy(true);
    setFault(await work.catch(failure => failure?.message ?? describeFailure(failure)));
    setBusy(false);
  }

  return (
    <ObsSettingsSection title={$t('Unpacked App')}>
      {app ? (
        <p className="selectable" style={{ overflowWrap: 'anywhere' }}>
          <strong>{`${app.manifest.name} ${app.manifest.version}`}</strong>
          <br />
          {app.appPath}
        </p>
      ) : (
        <>
          <FileInput label={$t('App Folder')} directory value={appPath} onChange={setAppPath} />
          <TextInput
            isPassword
            label={$t('App Token')}
            value={appToken}
            uncontrolled={false}
            onChange={setAppToken}
          />
        </>
      )}
      <Flex vertical gap={16} style={{ marginBottom: 16 }}>
        <Flex gap={8}>
          {app ? (
            <>
              <Button loading={isBusy} onClick={() => follow(apps.refreshApp(app.id))}>
                {$t('Reload')}
              </Button>
              <Button className="button--soft-warning" onClick={() => apps.unloadApp(app)}>
                {$t('Unload')}
              </Button>
            </>
          ) : (
            <Button
              type="primary"
              loading={isBusy}
              disabled={!appPath || !appToken}
              onClick={() => follow(apps.loadUnpackedApp(appPath, appToken.trim()))}
            >
              {$t('Load App')}
            </Button>
          )}
        </Flex>
        {fault && <Alert type="error" title={fault} style={{ overflowWrap: 'anywhere' }} />}
      </Flex>
    </ObsSettingsSection>
  );
}
