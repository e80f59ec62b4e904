import dayjs, { type Dayjs } from 'dayjs';
import type { StreamSchedulerEvent } from './events';

/** In local time, the earliest first. */
export const getEventsOn = (day: Dayjs, events: readonly StreamSchedulerEvent[]) =>
  events.filter(({ date }) => day.isSame(date, 'day')).sort((a, b) => a.date - b.date);

/** Facebook takes nothing sooner than in ten minutes, and the form wants filling in. */
const leadMinutes = 20;

/** On that day, the full hour that comes next now. Late today it is the last minute. */
export function proposeStart(day: Dayjs, now = dayjs()) {
  const next = now.add(leadMinutes, 'minute').endOf('hour').add(1, 'millisecond');
  if (day.isSame(now, 'day') && !next.isSame(now, 'day')) {
    return day.endOf('day').startOf('minute').valueOf();
  }
  return day.hour(next.hour()).startOf('hour').valueOf();
}
