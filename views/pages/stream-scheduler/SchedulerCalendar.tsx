/*
 * Draws the month with the scheduled and past broadcasts in its days. The events come from the
 * scheduler's store, and each day picks out its own. A click on a broadcast opens it for editing,
 * while a click elsewhere in a day opens the dialog for a new one, with a proposed start.
 */
import { Calendar } from 'antd';
import cx from 'classnames';
import dayjs, { type Dayjs } from 'dayjs';
import type { MouseEvent } from 'react';
import { $t } from 'services/i18n';
import { useOnCreate } from 'views/store';
import { getEventsOn, proposeStart } from './days';
import type { StreamSchedulerEvent } from './events';
import styles from './StreamScheduler.module.css';
import { useStreamScheduler } from './scheduler-controller';

function EventChip({ id, platform, date, title }: StreamSchedulerEvent) {
  const { showEditEventModal } = useStreamScheduler();
  function open(event: MouseEvent) {
    // The chip lies inside the day's cell. Without this the click would select the day as well and
    // ask for a new event.
    event.stopPropagation();
    void showEditEventModal(id);
  }
  return (
    <button
      type="button"
      className={cx(styles.event, styles[platform])}
      title={title}
      onClick={open}
    >
      {dayjs(date).format('hh:mma')} &nbsp;<b>{title}</b>
    </button>
  );
}

/** With the kit's classes. Its number is the keyboard's way to the click that the whole cell takes. */
function Day({ day }: { day: Dayjs }) {
  const events = useStreamScheduler().store.useState(state => state.events);
  // Compared by calendar day in local time, at the moment of rendering.
  const today = { 'ant-picker-calendar-date-today': day.isSame(dayjs(), 'day') };
  const formattedDate = day.format('MMM D, YYYY');
  return (
    <div className={cx('ant-picker-cell-inner ant-picker-calendar-date', today)}>
      <button
        type="button"
        className={cx('ant-picker-calendar-date-value', styles.number)}
        aria-label={$t('Schedule Stream for %{formattedDate}', { formattedDate })}
      >
        {day.date()}
      </button>
      <div className="ant-picker-calendar-date-content">
        {getEventsOn(day, events).map(event => (
          <EventChip key={event.id} {...event} />
        ))}
      </div>
    </div>
  );
}

export function SchedulerCalendar() {
  const { store, showNewEventModal } = useStreamScheduler();
  // Computed once, so the range doesn't shift by some milliseconds with each render. It reaches
  // from twelve months back to one month ahead.
  const validRange = useOnCreate((): [Dayjs, Dayjs] => [
    dayjs().subtract(12, 'month'),
    dayjs().add(1, 'month'),
  ]);
  return (
    <Calendar
      mode="month"
      validRange={validRange}
      fullCellRender={day => <Day day={day} />}
      onSelect={(day, { source }) => {
        // The calendar also reports a selection when the month or year is switched in its header,
        // which must not open the dialog. For today at 14:10 the proposed start is 15:00.
        if (source === 'date') showNewEventModal(store.selectedPlatform, proposeStart(day));
      }}
    />
  );
}
