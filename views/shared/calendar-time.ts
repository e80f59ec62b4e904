import dayjs from 'dayjs';
import calendar from 'dayjs/plugin/calendar';

dayjs.extend(calendar);

/** "Tomorrow at 2:30 PM", "Friday at 2:30 PM", or the date of what lies further away. */
export const describeCalendarTime = (time: number) => dayjs(time).calendar();
