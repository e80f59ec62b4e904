/** Of records with the same key the first stays. Those without a key all stay. */
export function withoutRepeats<T>(records: T[], getKey: (record: T) => unknown): T[] {
  const seen = new Set<unknown>();
  return records.filter(record => {
    const key = getKey(record);
    return !key || (!seen.has(key) && seen.add(key));
  });
}
