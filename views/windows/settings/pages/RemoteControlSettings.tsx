import { $t } from 'services/i18n';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { SwitchInput, TextInput } from 'views/shared/inputs';
import { ObsSettingsSection } from '../ObsSettingsSection';
import { ApiTokenField } from './ApiTokenField';
import styles from './RemoteControlSettings.module.css';

function ConnectedDevices() {
  const { RemoteControlService } = Services;
  const { devices } = useRealmObject(RemoteControlService.connectedDevices);
  return (
    <div className={styles.devices}>
      <h4>{$t('Connected Devices')}</h4>
      {devices.length === 0 && <div className={styles.whisper}>{$t('No devices connected')}</div>}
      {devices.map(({ socketId, deviceName }) => (
        <div key={socketId} className={styles.device}>
          <span>{deviceName}</span>
          <button
            type="button"
            className={styles.disconnect}
            onClick={() => RemoteControlService.actions.disconnectDevice(socketId)}
          >
            {$t('Disconnect')}
          </button>
        </div>
      ))}
    </div>
  );
}

function ControllerApp() {
  const { RemoteControlService, UserService } = Services;
  const { enabled } = useRealmObject(RemoteControlService.state);
  const isLoggedIn = useStoreState(() => UserService.views.isLoggedIn);
  const { actions } = RemoteControlService;
  return (
    <ObsSettingsSection>
      <p>
        {$t(
          'The free Quillmarch Controller app allows you to control Quillmarch Rirevur from your iOS or Android device. You must be logged in to use this feature.',
        )}
      </p>
      {isLoggedIn && (
        <SwitchInput
          layout="horizontal"
          className={styles.switch}
          label={$t('Allow Controller app connections')}
          value={enabled}
          onChange={isOn =>
            isOn ? actions.createQuillmarchRemoteConnection() : actions.disconnect()
          }
        />
      )}
      {enabled && <ConnectedDevices />}
    </ObsSettingsSection>
  );
}

function ConnectionInfo({ port }: { port: number }) {
  const addresses = Services.TcpServerService.getIPAddresses()
    .filter(({ internal }) => !internal)
    .map(({ address }) => address);
  return (
    <div className={styles.websocketsForm}>
      <TextInput readOnly label={$t('IP Addresses')} value={addresses.join(', ')} />
      <TextInput readOnly label={$t('Port')} value={String(port)} />
      <ApiTokenField buttonText={$t('Generate new')} />
    </div>
  );
}

function OtherPrograms() {
  const { TcpServerService } = Services;
  const { enabled, port } = useStoreState(() => TcpServerService.state.websockets);
  const { actions } = TcpServerService;
  return (
    <ObsSettingsSection>
      <p>
        {$t(
          'Some third party applications connect to Quillmarch Rirevur via websockets connection. Toggle this to allow such connections and display connection info.',
        )}
        <span className={styles.warning}>
          <i className="icon-error" />
          {$t('Warning: Displaying this portion on stream may leak sensitive information.')}
        </span>
      </p>
      <SwitchInput
        layout="horizontal"
        className={styles.switch}
        label={$t('Allow third party connections')}
        value={enabled}
        onChange={isOn =>
          isOn
            ? actions.enableWebsoketsRemoteConnections()
            : actions.disableWebsocketsRemoteConnections()
        }
      />
      {enabled && <ConnectionInfo port={port} />}
    </ObsSettingsSection>
  );
}

/** Who else may drive the studio: the controller app on a phone, and programs on the network. */
export const RemoteControlSettings = () => (
  <>
    <ControllerApp />
    <OtherPrograms />
  </>
);
