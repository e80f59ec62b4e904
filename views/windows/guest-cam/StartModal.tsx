import { Button, Modal } from 'antd';
import { EDismissable } from 'services/dismissables';
import { getAddress } from 'services/hosts';
import { $t } from 'services/i18n';
import { openExternal } from 'shell/client/external';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { InfoBanner } from 'views/shared/InfoBanner';
import { useGuestCam } from './controller';
import styles from './GuestCam.module.css';

const openInformation = () => openExternal(getAddress('quillmarch', '/pairview'));

function FirstTimeModalContent() {
  const steps = {
    [$t('Step 1')]: $t(
      "Copy and share a link with your guest. When they join, they'll be able to see and hear you.",
    ),
    [$t('Step 2')]: $t(
      "Verify their identity in the preview area. When ready, add them to your stream by clicking 'Show on Stream'.",
    ),
    [$t('Step 3')]: $t(
      'Enjoy your stream! Adjust their volume, create new links, and change your mic and camera from the properties window.',
    ),
  };
  return (
    <>
      <h2>{$t('Welcome to Pairview')}</h2>
      <dl className={styles.steps}>
        {Object.entries(steps).map(([step, text]) => (
          <div key={step}>
            <dt>{step}</dt>
            <dd>{text}</dd>
          </div>
        ))}
      </dl>
      <InfoBanner
        type="info"
        message={$t(
          "Don't share your invite link with anyone you don't want on your stream. You can invalidate an old link by generating a new one. Do not show this window on stream.",
        )}
      />
    </>
  );
}

function JoinAsGuestModalContent({ name }: { name: string }) {
  return (
    <>
      <h2>{$t("You're about to join %{name}", { name })}</h2>
      <p>
        {$t(
          "%{name} has invited you to join their stream. When you're ready to join, click the button below.",
          { name },
        )}
      </p>
    </>
  );
}

function EveryTimeModalContent() {
  return <p>{$t('Pairview is not yet sending your video and audio to guests. Start Pairview?')}</p>;
}

function MissingSourceModalContent() {
  return (
    <>
      <h2>{$t('Pairview requires a source')}</h2>
      <p>
        {$t(
          'At least one Pairview source is required to use Pairview. Would you like to add one now?',
        )}
      </p>
    </>
  );
}

/** Nothing of the user goes to guests until this is confirmed. */
export function StartModal() {
  const controller = useGuestCam();
  const { isFirstTime, sourceExists, joinAsGuest, hostName } = useStoreState(() => ({
    isFirstTime: controller.showFirstTimeModal,
    sourceExists: controller.sourceExists,
    joinAsGuest: controller.joinAsGuest,
    hostName: controller.hostName,
  }));

  function confirm() {
    // Any web page can open a link to a room: nobody is sent there before they have read whose it is.
    if (sourceExists && !(isFirstTime && joinAsGuest))
      Services.GuestCamService.actions.setProduceOk();
    else if (!isFirstTime) controller.addNewSource();
    Services.DismissablesService.actions.dismiss(EDismissable.GuestCamFirstTimeModal);
  }

  function getContent() {
    if (isFirstTime) return <FirstTimeModalContent />;
    if (!sourceExists) return <MissingSourceModalContent />;
    if (joinAsGuest) return <JoinAsGuestModalContent name={hostName ?? ''} />;
    return <EveryTimeModalContent />;
  }

  const laterText = sourceExists ? $t('Start Pairview') : $t('Add Source');
  return (
    <Modal
      open
      centered
      closable={false}
      mask={{ closable: false }}
      width={isFirstTime ? 640 : 520}
      okText={isFirstTime ? $t('Get Started') : laterText}
      cancelText={$t('Cancel')}
      footer={buttons => (
        <>
          {isFirstTime && (
            <Button className={styles.learnMore} onClick={openInformation}>
              {$t('Learn More')}
            </Button>
          )}
          {buttons}
        </>
      )}
      onOk={confirm}
      onCancel={() => Services.WindowsService.actions.closeChildWindow()}
    >
      {getContent()}
    </Modal>
  );
}
