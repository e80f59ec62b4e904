import { Alert, Button, Input, Space, Tooltip } from 'antd';
import { useState } from 'react';
import { $t } from 'services/i18n';
import { writeClipboardText } from 'shell/client/clipboard';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { Form, InputWrapper, ListInput } from 'views/shared/inputs';
import { HelpMark } from 'views/shared/inputs/HelpMark';
import { useGuestCam } from './controller';
import styles from './GuestCam.module.css';

/** The window goes too: it would ask at once whether to start again. */
const closingWindow = (end: () => void) => () => {
  Services.WindowsService.actions.closeChildWindow();
  end();
};

function HostConnection() {
  const controller = useGuestCam();
  const hostName = useStoreState(() => controller.hostName);
  return (
    <div className={styles.host}>
      <span>
        {$t('Connected To Host:')} <strong>{hostName}</strong>
        <HelpMark
          tooltip={$t(
            "You are connected as a guest using someone else's invite link. To leave, click the Disconnect button.",
          )}
        />
      </span>
      <Button danger onClick={closingWindow(controller.disconnectFromHost)}>
        {$t('Disconnect')}
      </Button>
    </div>
  );
}

function Invitation() {
  const controller = useGuestCam();
  const [isCopied, setCopied] = useState(false);
  const isRegenerating = controller.store.useState(state => state.regeneratingLink);
  const inviteUrl = useStoreState(() => controller.inviteUrl);
  const count = useStoreState(
    () => `${controller.uniqueGuests.length}/${controller.maxGuests - 1}`,
  );
  const copy = () => writeClipboardText(inviteUrl).then(() => setCopied(true));
  return (
    <InputWrapper label={$t('Invite URL')} extra={`${$t('Guests')} ${count}`}>
      <div className={styles.line}>
        <Space.Compact block>
          <Input readOnly value={inviteUrl} aria-label={$t('Invite URL')} />
          <Tooltip title={$t('Copied!')} open={isCopied}>
            <Button
              type="primary"
              disabled={!inviteUrl}
              onClick={copy}
              onBlur={() => setCopied(false)}
              onMouseLeave={() => setCopied(false)}
            >
              {$t('Copy')}
            </Button>
          </Tooltip>
        </Space.Compact>
        <Button
          loading={isRegenerating}
          disabled={isRegenerating}
          onClick={controller.regenerateLink}
        >
          {$t('Generate a new link')}
        </Button>
      </div>
    </InputWrapper>
  );
}

/** The room, and what the guests get of the user. */
export function SettingsPane() {
  const controller = useGuestCam();
  const { actions } = Services.GuestCamService;
  const view = useStoreState(() => ({
    joinAsGuest: controller.joinAsGuest,
    isSending: controller.produceOk,
    webcam: controller.videoProducerSource?.sourceId,
    microphone: controller.audioProducerSource?.sourceId,
    shared: controller.screenshareProducerSource?.sourceId ?? '',
    isSharing: controller.screenshareProducerSourceId !== '',
    webcams: controller.videoProducerSourceOptions,
    microphones: controller.audioProducerSourceOptions,
    shareable: controller.screenshareProducerSourceOptions,
  }));
  const missing = [
    !view.webcam && $t('No webcam source is selected. Your guest will not be able to see you.'),
    !view.microphone &&
      $t('No microphone source is selected. Your guest will not be able to hear you.'),
  ].filter(line => line !== false);
  return (
    <Form layout="vertical">
      {view.joinAsGuest ? <HostConnection /> : <Invitation />}
      {view.isSending && !view.joinAsGuest && (
        <InputWrapper>
          <Button danger onClick={closingWindow(() => actions.stop())}>
            {$t('Stop Pairview')}
          </Button>
        </InputWrapper>
      )}
      <h2 className={styles.heading}>
        {$t('The webcam and microphone source you select below will be broadcast to your guests.')}
      </h2>
      <div className={styles.columns}>
        <ListInput
          label={$t('Webcam Source')}
          options={view.webcams}
          value={view.webcam}
          onChange={id => actions.setVideoSource(id)}
        />
        <ListInput
          label={$t('Microphone Source')}
          options={view.microphones}
          value={view.microphone}
          onChange={id => actions.setAudioSource(id)}
        />
        <ListInput
          label={$t('Share Video Source (Optional)')}
          options={view.shareable}
          value={view.shared}
          onChange={id => actions.setScreenshareSource(id)}
        />
        {view.isSharing && (
          <InputWrapper>
            <Button danger onClick={() => actions.setScreenshareSource('')}>
              {$t('Stop Sharing')}
            </Button>
          </InputWrapper>
        )}
      </div>
      {missing.length > 0 && (
        <Alert type="error" showIcon title={missing.map(line => <div key={line}>{line}</div>)} />
      )}
    </Form>
  );
}
