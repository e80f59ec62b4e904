interface ParallelOptions<Item, Result> {
  /** How many run at once at most. */
  concurrency?: number | null;
  onProgress?: (item: Item, result: Result, finished: number) => void;
}

/** The results in the order of the items. The first failure ends it: no further item is started. */
export async function pmap<Item, Result>(
  items: Item[],
  run: (item: Item) => Result | Promise<Result>,
  { concurrency, onProgress }: ParallelOptions<Item, Result> = {},
): Promise<Result[]> {
  const results: Result[] = [];
  const waiting = items.entries();
  let finished = 0;
  let failed = false;

  async function work() {
    try {
      for (const [index, item] of waiting) {
        const result = await run(item);
        if (failed) return;
        results[index] = result;
        onProgress?.(item, result, ++finished);
      }
    } catch (error) {
      failed = true;
      throw error;
    }
  }

  const workers = Math.min(items.length, concurrency ?? items.length);
  await Promise.all(Array.from({ length: workers }, work));
  return results;
}
