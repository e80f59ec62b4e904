/*
 * Puts the calendar and the event dialog on one page, both fed by a controller from the context.
 * The calendar is mounted from the start, under a spinner until the events have been loaded.
 */
import { App, Spin } from 'antd';
import { $t } from 'services/i18n';
import { Scrollable } from 'views/shared/Scrollable';
import { useOnCreate } from 'views/store';
import { EventSettingsModal } from './EventSettingsModal';
import { SchedulerCalendar } from './SchedulerCalendar';
import styles from './StreamScheduler.module.css';
import {
  StreamSchedulerController,
  StreamSchedulerCtx,
  useStreamScheduler,
} from './scheduler-controller';

function StreamScheduler() {
  const isEventsLoaded = useStreamScheduler().store.useState(state => state.isEventsLoaded);
  return (
    <div className={styles.page}>
      <Scrollable className={styles.calendar}>
        <Spin description={$t('Loading...')} spinning={!isEventsLoaded}>
          <SchedulerCalendar />
        </Spin>
      </Scrollable>
      <EventSettingsModal />
    </div>
  );
}

/** The user's broadcasts on YouTube and Facebook, on a calendar. Each visit loads them anew. */
export default function StreamSchedulerPage() {
  const { message } = App.useApp();
  // Made once per visit and kept across renders, or the loaded events and an open dialog would be
  // lost. It gets the means to show errors, since hooks aren't available to it.
  const controller = useOnCreate(() => new StreamSchedulerController(message.error));
  return (
    <StreamSchedulerCtx value={controller}>
      <StreamScheduler />
    </StreamSchedulerCtx>
  );
}
