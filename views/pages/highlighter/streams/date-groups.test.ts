import { expect, test } from 'vitest';
import { groupByDate } from './date-groups';

const noonOf = (day: string) => new Date(`${day}T12:00:00`);

test.each([
  { today: '2024-03-03', days: { '2024-03-02': 'Yesterday', '2024-02-27': 'Last week' } },
  {
    today: '2024-03-28',
    days: {
      '2024-03-28': 'Today',
      '2024-03-24': 'This week',
      '2024-03-23': 'Last week',
      '2024-03-16': 'This month',
      '2024-02-01': 'Last month',
      '2023-03-28': 'March 2023',
      '2022-03-28': 'March 2022',
    },
  },
])('seen from $today', ({ today, days }) => {
  const streams = Object.keys(days).map(day => ({ day, date: noonOf(day).toISOString() }));
  const groups = groupByDate(streams.reverse(), noonOf(today).getTime());
  expect(groups.map(([label, [{ day }]]) => [day, label])).toEqual(Object.entries(days));
});
