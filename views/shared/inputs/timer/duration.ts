/** In seconds. */
const unitLengths = { h: 3600, m: 60, s: 1 };

export type Unit = keyof typeof unitLengths;

export interface Limits {
  min: number;
  max: number;
}

export function getPart(duration: number, unit: Unit) {
  const count = Math.floor(duration / unitLengths[unit]);
  return unit === 'h' ? count : count % 60;
}

export const getChoices = (unit: Unit, { max }: Limits) =>
  Array.from({ length: unit === 'h' ? Math.ceil(max / unitLengths.h) : 60 }, (_, index) => index);

function limit(duration: number, { min, max }: Limits) {
  const floor = min >= 0 && min < max ? min : 0;
  return Math.min(max, Math.max(floor, duration));
}

/** The other parts stay, except that a chosen minute is a full one. */
export function choosePart(duration: number, unit: Unit, part: number, limits: Limits) {
  const whole = Math.floor(duration);
  const base = unit === 'm' ? whole - getPart(whole, 's') : whole;
  return limit(base + (part - getPart(whole, unit)) * unitLengths[unit], limits);
}

export const stepPart = (duration: number, unit: Unit, steps: number, limits: Limits) =>
  limit(duration + steps * unitLengths[unit], limits);

export const formatPart = (part: number) => String(part).padStart(2, '0');
