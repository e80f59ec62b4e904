import { isPlainObject } from 'util/records';

/** A page or a control program can send anything. Each of these gives its argument back, or throws. */

const refuse = (name: string, kind: string): never => {
  throw new Error(`${name} must be ${kind}`);
};

export const asText = (value: unknown, name: string) =>
  typeof value === 'string' ? value : refuse(name, 'a text');

/** What every object inherits would be found in any table of the state. */
export const asId = (value: unknown) =>
  typeof value === 'string' && !(value in Object.prototype)
    ? value
    : refuse('id', 'a text that names something');

export const asNumber = (value: unknown, name: string) =>
  Number.isFinite(value) ? (value as number) : refuse(name, 'a number');

export const asBoolean = (value: unknown, name: string) =>
  typeof value === 'boolean' ? value : refuse(name, 'true or false');

export const asRecord = (value: unknown, name: string) =>
  isPlainObject(value) ? value : refuse(name, 'a record');

export const asCallback = <Value>(value: unknown) =>
  typeof value === 'function'
    ? (value as (value: Value) => void)
    : refuse('callback', 'a function');

/** A copy of what a scene collection can store. */
export const asStorable = <Value>(value: Value): Value =>
  JSON.parse(JSON.stringify(value ?? null), (key, part) =>
    key === '__proto__' ? undefined : part,
  );

export function asNumbers<Key extends string>(value: unknown, name: string, keys: Key[]) {
  const record = asRecord(value, name);
  const entries = keys.map(key => [key, asNumber(record[key], `${name}.${key}`)]);
  return Object.fromEntries(entries) as Record<Key, number>;
}

/** For a member that may be left out or null. */
export const ifGiven = <Value>(
  value: unknown,
  name: string,
  check: (value: unknown, name: string) => Value,
) => (value === undefined || value === null ? undefined : check(value, name));
