import { expect, test, vi } from 'vitest';
import { DiskWatch, realDisk } from './disk-watch';

test('warns once when half an hour is left, however full the disk gets by others', async () => {
  vi.useFakeTimers();
  const minute = 60_000;
  let [free, written] = [10e9, 0];
  const onNearlyFull = vi.fn();
  const onFailure = vi.fn();
  const watch = new DiskWatch(
    {
      ...realDisk,
      async freeBytes() {
        written += 1e6;
        return free;
      },
    },
    {
      folder: '/videos',
      writtenBytes: () => written,
      currentFile: () => undefined,
      onFailure,
      onNearlyFull,
    },
  );
  await watch.look();
  await vi.advanceTimersByTimeAsync(5 * minute);
  free = 100e6 + 31 * 60e6;
  await vi.advanceTimersByTimeAsync(minute);
  expect(onNearlyFull).not.toHaveBeenCalled();
  free -= 2 * 60e6;
  await vi.advanceTimersByTimeAsync(5 * minute);
  expect(onNearlyFull).toHaveBeenCalledOnce();
  expect(onFailure).not.toHaveBeenCalled();
  watch.close();
  vi.useRealTimers();
});
