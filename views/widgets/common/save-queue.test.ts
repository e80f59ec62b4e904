import { sleep } from 'util/time';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { afterPause, atOnceThenEveryPause, type Pace, SaveQueue } from './save-queue';

beforeEach(() => void vi.useFakeTimers());
afterEach(async () => {
  await vi.runAllTimersAsync();
  vi.useRealTimers();
});

/** Notes each save as "value@time". */
function createQueue(pace: Pace, answerTime: number) {
  const start = Date.now();
  const sent: string[] = [];
  const queue = new SaveQueue<number>(async value => {
    sent.push(`${value}@${Date.now() - start}`);
    await sleep(answerTime);
  }, pace);
  return { queue, sent };
}

test.each([
  ['the first at once, the last after the pause', atOnceThenEveryPause, 10, ['1@0', '4@500']],
  ['never two at a time', atOnceThenEveryPause, 2000, ['1@0', '4@2000']],
  ['one when the edits have stopped', afterPause, 10, ['4@800']],
])('four quick edits are saved: %s', async (_, pace, answerTime, expected) => {
  const { queue, sent } = createQueue(pace, answerTime);
  const saves = [];
  for (const value of [1, 2, 3, 4]) {
    saves.push(queue.add(value));
    await vi.advanceTimersByTimeAsync(100);
  }
  await vi.runAllTimersAsync();
  await Promise.all(saves);
  expect(sent).toEqual(expected);
});

test('a flush ends the pause, and the next editor waits for that save', async () => {
  const { queue, sent } = createQueue(afterPause, 300);
  void queue.add(1);
  void queue.flush();
  const mayLoad = vi.fn();
  void createQueue(afterPause, 0).queue.flush().then(mayLoad);
  await vi.advanceTimersByTimeAsync(299);
  expect(mayLoad).not.toHaveBeenCalled();
  await vi.runAllTimersAsync();
  expect(mayLoad).toHaveBeenCalled();
  expect(sent).toEqual(['1@0']);
});
