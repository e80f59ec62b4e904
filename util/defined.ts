/**
 * Rules out null and undefined by throwing; 0, false and empty strings pass.
 */
export function assertIsDefined<T>(value: T): asserts value is NonNullable<T> {
  if (value === undefined || value === null) {
    throw new Error(`Expected 'val' to be defined, but received ${value}`);
  }
}

export function getDefined<T>(value: T): NonNullable<T> {
  assertIsDefined(value);
  return value;
}
