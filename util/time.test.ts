import { expect, test, vi } from 'vitest';
import { debounce, throttle } from './time';

test.each([
  { pace: debounce, expected: ['b at 30', 'c at 100'] },
  { pace: throttle, expected: ['a at 0', 'b at 20', 'c at 80'] },
])('$pace.name folds calls into the last of them', ({ pace, expected }) => {
  vi.useFakeTimers({ now: 0 });
  const calls: string[] = [];
  const call = pace(20, (name: string) => calls.push(`${name} at ${Date.now()}`));
  call('a');
  vi.advanceTimersByTime(10);
  call('b');
  vi.advanceTimersByTime(70);
  call('c');
  vi.advanceTimersByTime(100);
  expect(calls).toEqual(expected);
  vi.useRealTimers();
});
