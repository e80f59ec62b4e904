/**
 * Marks a member of a helper object that shows the member of that name of one of its records, as it is
 * at each read. Undefined once the record is gone.
 */
export function FromRecord(record: string) {
  return (target: object, key: string) => {
    Object.defineProperty(target, key, {
      get(this: Record<string, Record<string, unknown> | undefined>) {
        return this[record]?.[key];
      },
      configurable: true,
      enumerable: true,
    });
  };
}
