import type { WidgetSettings } from './widget-settings';

const isNumeric = (value: unknown) =>
  (typeof value === 'number' || (typeof value === 'string' && value !== '')) &&
  Number.isFinite(Number(value));

/** What is no number stays as it is. */
const conversion = (convert: (time: number) => number) => (value: unknown) =>
  isNumeric(value) ? convert(Number(value)) : value;

// The server sends milliseconds, and the screens show seconds.
export const toSeconds = conversion(time => time / 1000);
export const toWholeSeconds = conversion(time => Math.floor(time / 1000));
export const toNearestSecond = conversion(time => Math.round(time / 1000));
export const toMilliseconds = conversion(time => Math.round(time * 1000));
export const atMost = (limit: number, value: unknown) =>
  conversion(time => Math.min(time, limit))(value);

/** A copy with those of the keys converted that the settings have. */
export function convertKeys(
  settings: WidgetSettings,
  keys: string[],
  convert: (value: unknown) => unknown,
): WidgetSettings {
  const present = keys.filter(key => key in settings);
  return { ...settings, ...Object.fromEntries(present.map(key => [key, convert(settings[key])])) };
}
