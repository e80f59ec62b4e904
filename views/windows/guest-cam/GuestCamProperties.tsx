import { Alert } from 'antd';
import { useState } from 'react';
import type { GuestRecord } from 'services/guest-cam';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { useChildWindowParams } from 'views/hooks/use-window-params';
import { Services } from 'views/services';
import { ModalLayout } from 'views/shared/ModalLayout';
import { Tabs } from 'views/shared/Tabs';
import { GuestCamController, GuestCamCtx, nameOf, useGuestCam } from './controller';
import { GuestPane } from './GuestPane';
import { SettingsPane } from './SettingsPane';
import { StartModal } from './StartModal';

const settingsTab = 'settings';
const tabOf = ({ remoteProducer }: GuestRecord) => `guest ${remoteProducer.streamId}`;

function getGuestLabel(guest: GuestRecord, controller: GuestCamController) {
  const icon = guest.remoteProducer.type === 'screenshare' ? 'icon-desktop' : 'icon-user';
  return {
    icon: <i className={icon} aria-hidden />,
    label: controller.truncateName(nameOf(guest)),
  };
}

function Room() {
  const controller = useGuestCam();
  const sourceId = useChildWindowParams<string | undefined>('sourceId');
  const [tab, setTab] = useState(() => {
    const guest = sourceId && Services.GuestCamService.views.getGuestBySourceId(sourceId);
    return guest ? tabOf(guest) : settingsTab;
  });
  const guests = useStoreState(() =>
    controller.guests.map(guest => ({ ...guest, remoteProducer: { ...guest.remoteProducer } })),
  );
  const produceOk = useStoreState(() => controller.produceOk);
  const guest = guests.find(other => tabOf(other) === tab);
  const tabs = [
    { key: settingsTab, label: $t('Settings') },
    ...guests.map(each => ({ key: tabOf(each), ...getGuestLabel(each, controller) })),
  ];
  return (
    <ModalLayout scrollable>
      <Tabs tabs={tabs} value={guest ? tab : settingsTab} onChange={setTab} />
      {guest ? <GuestPane key={tab} guest={guest} /> : <SettingsPane />}
      {!produceOk && <StartModal />}
    </ModalLayout>
  );
}

/** The window of the guest camera: the invitation, what guests get, and a tab for each of them. */
export default function GuestCamProperties() {
  const [controller] = useState(() => new GuestCamController());
  // A room can outlast the login while its guests are on air.
  const isUsable = useStoreState(() => controller.loggedIn || controller.produceOk);
  if (!isUsable) {
    return (
      <ModalLayout>
        <Alert type="error" showIcon title={$t('You must be logged in to use Pairview.')} />
      </ModalLayout>
    );
  }
  return (
    <GuestCamCtx value={controller}>
      <Room />
    </GuestCamCtx>
  );
}
