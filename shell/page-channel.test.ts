import { expect, onTestFinished, test, vi } from 'vitest';
import { PageChannel } from './page-channel';

const call = (id: number, channel: string) =>
  JSON.stringify({ id, channel, args: [], blocking: true });

test('a blocked page is released when nobody answers, and when the answer has no text', async () => {
  const circle: unknown[] = [];
  circle.push(circle);
  const channel = new PageChannel({
    handle: name => (name === 'circle' ? circle : new Promise(() => {})),
    log: () => {},
    callLimit: 50,
  });
  channel.startPage();
  expect(JSON.parse(await channel.receiveAll([call(1, 'silence')])).error).toContain('0.05 s');
  expect(JSON.parse(await channel.receiveAll([call(2, 'circle')])).error).toContain('circular');
});

test('a page that never opens its socket is cut off, but not while it waits for an answer', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const channel = new PageChannel({
    handle: () => new Promise(resolve => setTimeout(resolve, 19_000)),
    log: () => {},
  });
  channel.onCutOff = vi.fn();
  channel.startPage();
  void channel.receiveAll([call(1, 'slow')]);
  await vi.advanceTimersByTimeAsync(25_000);
  expect(channel.onCutOff).not.toHaveBeenCalled();

  await vi.advanceTimersByTimeAsync(5000);
  expect(channel.onCutOff).toHaveBeenCalledOnce();
  expect(channel.isCutOff).toBe(true);
  channel.startPage();
  expect(channel.isCutOff).toBe(false);
});
