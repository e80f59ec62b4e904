import { expect, onTestFinished, test, vi } from 'vitest';
import { MessageBufferHandler } from './messages';
import { ProgressTracker } from './progress-tracker';

test('frames are found wherever the reads end', () => {
  const output = 'text<<<<>>>>{"a":1}<<<<>>>>{"b":2}<<<<\n>>>>broken off >>>>>{"c":3}<<<< more';
  for (let size = 1; size <= output.length; size++) {
    const buffer = new MessageBufferHandler();
    const frames = output.match(new RegExp(`.{1,${size}}`, 'gs'))!.flatMap(read => {
      buffer.appendToBuffer(read);
      return buffer.extractCompleteMessages();
    });
    expect(frames).toEqual(['>>>>{"a":1}<<<<', '>>>>{"b":2}<<<<', '>>>>{"c":3}<<<<']);
  }
});

test('progress counts to 10 by itself, follows the detector to 90, and counts to 100 once', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const seen: number[] = [];
  const tracker = new ProgressTracker(progress => seen.push(progress));
  vi.advanceTimersByTime(60_000);
  for (const progress of [50, 100, 100]) tracker.updateProgressFromHighlighter(progress);
  vi.advanceTimersByTime(60_000);
  expect(seen.join(' ')).toBe('1 2 3 4 5 6 7 8 9 10 50 90 90 91 92 93 94 95 96 97 98 99 100');
});
