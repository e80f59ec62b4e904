const twoDigits = (value: number) => String(value).padStart(2, '0');

/** Local time to the second, with its offset: "2024-05-01T21:04:33+02:00". */
export function formatTimestamp(time: number) {
  const offset = -new Date(time).getTimezoneOffset();
  const local = new Date(time + offset * 60_000).toISOString().slice(0, 19);
  const minutes = Math.abs(offset);
  const sign = offset < 0 ? '-' : '+';
  return `${local}${sign}${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}`;
}

const secondsByUnit = [
  ['year', 365 * 86_400],
  ['month', 30 * 86_400],
  ['day', 86_400],
  ['hour', 3600],
  ['minute', 60],
] as const;

/** Such as "3 days ago". */
export function describeAge(timestamp: string, locale: string) {
  const age = Math.max(0, Date.now() - Date.parse(timestamp)) / 1000;
  const [unit, seconds] = secondsByUnit.find(([, seconds]) => age >= seconds) ?? ['second', 1];
  return new Intl.RelativeTimeFormat(locale).format(-Math.floor(age / seconds), unit);
}
