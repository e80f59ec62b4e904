const twoDigits = (value: number) => String(value).padStart(2, '0');

/** Local time to the second, with its offset: "2024-05-01T21:04:33+02:00". */
export function formatTimestamp(time: number) {
  const offset = -new Date(time).getTimezoneOffset();
  const local = new Date(time + offset * 60_000).toISOString().slice(0, 19);
  const minutes = Math.abs(offset);
  const sign = offset < 0 ? '-' : '+';
  return `${local}${sign}${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}`;
}
