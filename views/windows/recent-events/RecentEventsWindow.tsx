import EventsPage from 'views/editor/recent-events/EventsPage';
import { openWebAddress } from 'views/editor/recent-events/window-requests';
import { ModalLayout } from 'views/shared/ModalLayout';

export default function RecentEventsWindow() {
  return (
    <ModalLayout hideFooter bodyStyle={{ padding: 0 }}>
      <EventsPage onWindowRequested={openWebAddress} />
    </ModalLayout>
  );
}
