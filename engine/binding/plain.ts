import type { Settings } from '../protocol';

/**
 * A copy that shares nothing with the original. Members without a value and functions are left out,
 * as on the way to another process.
 */
export function copyPlain<T>(value: T): T {
  if (Array.isArray(value)) return value.map(copyPlain) as T;
  if (typeof value !== 'object' || value === null) return value;
  const copy: Settings = {};
  for (const [key, member] of Object.entries(value))
    if (member !== undefined && typeof member !== 'function') copy[key] = copyPlain(member);
  return copy as T;
}

/** Numbers can arrive as text, from forms and split resolutions. */
export function toNumber(value: unknown, otherwise: number): number {
  if (value === null || value === '' || typeof value === 'object') return otherwise;
  const number = Number(value);
  return Number.isFinite(number) ? number : otherwise;
}
