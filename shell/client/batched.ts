/** Gathers what is sent within one piece of work: a message each would cost more than its content. */
export function batched<T>(send: (batch: T[]) => void): (item: T) => void {
  let batch: T[] = [];
  return item => {
    batch.push(item);
    if (batch.length > 1) return;
    queueMicrotask(() => {
      const full = batch;
      batch = [];
      send(full);
    });
  };
}
