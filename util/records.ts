import { isDeepEqual } from './deep-equal';

type Plain = Record<string, unknown>;

export const isRecord = (value: unknown): value is Plain =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** A record that is nothing more: no object of a class. */
export const isPlainObject = (value: unknown): value is Plain => {
  if (typeof value !== 'object' || value === null) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
};

/** Leaves out the members without a value. */
export const withoutGaps = <T extends object>(record: T) =>
  Object.fromEntries(
    Object.entries(record).filter(([, value]) => value !== undefined && value !== null),
  ) as T;

/** The members of `patch` that differ from `record`'s, copied. */
export function getChangedParams<T extends object>(record: T, patch: Partial<T>): Partial<T> {
  const changed = Object.entries(patch).filter(
    ([key, value]) => !isDeepEqual((record as Plain)[key], value),
  );
  return structuredClone(Object.fromEntries(changed)) as Partial<T>;
}

/** As `getChangedParams`, going into records. Members that the patch lacks are not recorded. */
export function getDeepChangedParams(record: unknown, patch: unknown): unknown {
  if (record === null || record === undefined || !isRecord(patch)) return patch;
  const changes: Plain = {};
  for (const [key, value] of Object.entries(patch)) {
    const before = (record as Plain)[key];
    if (isDeepEqual(before, value)) continue;
    changes[key] = isRecord(value) ? getDeepChangedParams(before, value) : value;
  }
  return changes;
}

/**
 * `stored` laid over `defaults`: records member by member, lists position by position, everything
 * else replaces. Neither argument is changed.
 */
export function mergeDeep(defaults: unknown, stored: unknown): unknown {
  if (stored === undefined) return structuredClone(defaults);
  if (Array.isArray(stored) && Array.isArray(defaults)) {
    const length = Math.max(stored.length, defaults.length);
    return Array.from({ length }, (_, index) =>
      index < stored.length
        ? mergeDeep(defaults[index], stored[index])
        : structuredClone(defaults[index]),
    );
  }
  if (isRecord(stored) && isRecord(defaults)) {
    const merged = structuredClone(defaults);
    for (const [key, value] of Object.entries(stored)) {
      // Text from disk may hold any key; these would change every object of the program.
      if (key === '__proto__' || key === 'constructor') continue;
      merged[key] = mergeDeep(defaults[key], value);
    }
    return merged;
  }
  return structuredClone(stored);
}
