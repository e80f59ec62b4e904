/*
 * Checks how events are assigned to a day and which start is proposed for a click, both in local
 * time.
 */
import dayjs from 'dayjs';
import { expect, test } from 'vitest';
import { getEventsOn, proposeStart } from './days';
import type { StreamSchedulerEvent } from './events';

test('a day has its events from midnight to midnight, the earliest first', () => {
  // The text "unknown" gives an invalid date, which must fall on no day.
  const starts = ['05 23:59:59.999', '06 00:00', '05 00:00', '04 23:59:59.999', 'unknown'];
  const events = starts.map(id => ({ id, date: new Date(`2025-03-${id}`).getTime() }));
  const found = getEventsOn(dayjs('2025-03-05 12:00'), events as StreamSchedulerEvent[]);
  expect(found.map(({ id }) => id)).toEqual(['05 00:00', '05 23:59:59.999']);
});

test.each([
  ['14:10', '05', '05 15:00'],
  ['14:55', '05', '05 16:00'],
  ['23:10', '05', '05 23:59'],
  ['23:10', '09', '09 00:00'],
])('at %s on the 5th a click on the day %s proposes %s', (now, day, start) => {
  // 14:55 plus the lead of 20 minutes is 15:15, so 16:00 is next. From 23:10 it is midnight, which
  // is no longer today, hence 23:59.
  const proposed = proposeStart(dayjs(`2025-03-${day}`), dayjs(`2025-03-05 ${now}`));
  expect(dayjs(proposed).format('DD HH:mm')).toBe(start);
});
