import { isPlainObject } from 'util/records';

/** What `replaceDeep` goes into. */
export const isWalkable = (value: unknown): value is Record<string, unknown> | unknown[] =>
  Array.isArray(value) || isPlainObject(value);

/**
 * A copy of a value in which `replace` has put something else in the place of what it recognises,
 * at any depth. It answers undefined for what stays.
 */
export function replaceDeep(value: unknown, replace: (part: unknown) => unknown): unknown {
  const replaced = replace(value);
  if (replaced !== undefined) return replaced;
  if (Array.isArray(value)) return value.map(part => replaceDeep(part, replace));
  if (!isWalkable(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, part]) => [key, replaceDeep(part, replace)]),
  );
}
