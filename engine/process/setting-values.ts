/** Settings come from collections and other programs: a value of the wrong kind counts as missing. */

export const toText = (value: unknown): string => (typeof value === 'string' ? value : '');

export function toNumber(value: unknown, least: number, most: number, missing: number): number {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  if (typeof number !== 'number' || !Number.isFinite(number)) return missing;
  return Math.max(least, Math.min(most, number));
}

export const toWhole = (value: unknown, least: number, most: number, missing: number): number =>
  Math.round(toNumber(value, least, most, missing));

/** Packed, alpha highest; may come as a signed number. */
export const toColour = (value: unknown, missing = 0xffffffff): number =>
  typeof value === 'number' && Number.isFinite(value) ? value >>> 0 : missing;
