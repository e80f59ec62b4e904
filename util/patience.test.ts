import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startPatience } from './patience';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** The clock goes on alone: afterwards a timer that is due runs once, before anything else. */
function standStill(milliseconds: number) {
  const now = performance.now();
  const clock = vi.spyOn(performance, 'now').mockReturnValue(now + milliseconds);
  vi.advanceTimersToNextTimer();
  clock.mockRestore();
}

test.each([0, 500, 950])('after %i of 1000 ms, a minute of standstill is no verdict', waited => {
  const giveUp = vi.fn();
  const patience = startPatience(1000, giveUp);
  vi.advanceTimersByTime(waited);
  standStill(60_000);
  expect(giveUp).not.toHaveBeenCalled();
  // What has come meanwhile is read now.
  patience.refresh();
  vi.advanceTimersByTime(900);
  expect(giveUp).not.toHaveBeenCalled();
  vi.advanceTimersByTime(100);
  expect(giveUp).toHaveBeenCalledOnce();
});

test('waits for nothing while idle, and no longer once it has ended', () => {
  const giveUp = vi.fn();
  let isIdle = true;
  const patience = startPatience(1000, giveUp, () => isIdle);
  vi.advanceTimersByTime(5000);
  isIdle = false;
  vi.advanceTimersByTime(900);
  expect(giveUp).not.toHaveBeenCalled();
  patience.end();
  vi.advanceTimersByTime(5000);
  expect(giveUp).not.toHaveBeenCalled();
});
