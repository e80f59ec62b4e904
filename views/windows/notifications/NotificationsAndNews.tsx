import { useState } from 'react';
import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { ModalLayout } from 'views/shared/ModalLayout';
import { Tabs } from 'views/shared/Tabs';
import { News } from './News';
import { Notifications } from './Notifications';

export default function NotificationsAndNews() {
  const [tab, setTab] = useState<string>(() =>
    Services.NotificationsService.views.getUnread().length > 0 ? 'notifications' : 'news',
  );
  const tabs = [
    { key: 'news', label: $t('News'), children: <News /> },
    { key: 'notifications', label: $t('Notifications'), children: <Notifications /> },
  ];
  return (
    <ModalLayout hideFooter bodyStyle={{ paddingTop: 8 }}>
      <Tabs tabs={tabs} value={tab} onChange={setTab} />
    </ModalLayout>
  );
}
