import dayjs from 'dayjs';

/** A stream belongs to the first that fits: that unit of the calendar, so many units ago. */
const periods = [
  ['Today', 'day', 0],
  ['Yesterday', 'day', 1],
  ['This week', 'week', 0],
  ['Last week', 'week', 1],
  ['This month', 'month', 0],
  ['Last month', 'month', 1],
] as const;

/** By the heading that they stand under, the newest first. */
export function groupByDate<Stream extends { date: string }>(streams: Stream[], now = Date.now()) {
  const groups = new Map<string, Stream[]>(periods.map(([label]) => [label, []]));
  for (const stream of streams.toSorted((a, b) => Date.parse(b.date) - Date.parse(a.date))) {
    const date = dayjs(stream.date);
    const period = periods.find(([, unit, ago]) =>
      date.isSame(dayjs(now).subtract(ago, unit), unit),
    );
    const label = period?.[0] ?? date.format('MMMM YYYY');
    groups.set(label, [...(groups.get(label) ?? []), stream]);
  }
  return [...groups].filter(([, members]) => members.length > 0);
}
