import { isPlainObject } from './records';

/** Objects that stand for something elsewhere are equal when they stand for the same thing. */
const resourceId = (value: unknown) => (value as { _resourceId?: string } | null)?._resourceId;

/**
 * A copy of `next` that keeps every part of `last` which is equal by value; `last` itself when all
 * of it is. Lists and plain objects are copied, so later changes in place don't reach the result.
 */
export function keepEqualParts<T>(last: unknown, next: T): T {
  if (Object.is(last, next) && (typeof next !== 'object' || next === null)) return next;
  if (Array.isArray(next)) {
    const before = Array.isArray(last) ? last : null;
    let same = before?.length === next.length;
    const copy = next.map((value, index) => {
      const part = keepEqualParts(before?.[index], value);
      if (same && !Object.is(part, before?.[index])) same = false;
      return part;
    });
    return (same ? last : copy) as T;
  }
  if (isPlainObject(next)) {
    const before = isPlainObject(last) ? last : null;
    const keys = Object.keys(next);
    let same = before !== null && Object.keys(before).length === keys.length;
    const copy: Record<string, unknown> = {};
    for (const key of keys) {
      const part = keepEqualParts(before?.[key], next[key]);
      if (same && (!Object.is(part, before?.[key]) || !(key in (before as object)))) same = false;
      copy[key] = part;
    }
    return (same ? last : copy) as T;
  }
  const id = resourceId(next);
  return id !== undefined && id === resourceId(last) ? (last as T) : next;
}
