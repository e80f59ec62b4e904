import { expect, test, vi } from 'vitest';
import { countUp, debounce, throttle } from './time';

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

test('a count comes at full seconds, whenever it was begun', () => {
  vi.useFakeTimers({ now: 0 });
  const counted: number[] = [];
  const stop = countUp(4990.5, 1000, elapsed => counted.push(Math.floor(elapsed)));
  vi.advanceTimersByTime(2010);
  stop();
  vi.advanceTimersByTime(5000);
  expect(counted).toEqual([5000, 6000, 7000]);
  vi.useRealTimers();
});
