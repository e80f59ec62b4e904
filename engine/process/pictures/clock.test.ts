import { sleep } from 'util/time';
import { expect, test } from 'vitest';
import { FrameClock } from './clock';

test('after a standstill, what has arrived meanwhile is read before the next frame', async () => {
  const events: string[] = [];
  const clock = new FrameClock(() => events.push('frame'));
  clock.setRate(1, 30);
  const { port1, port2 } = new MessageChannel();
  port2.onmessage = () => events.push('change');
  await sleep(100);

  events.length = 0;
  port1.postMessage('hide');
  for (const until = performance.now() + 200; performance.now() < until; );
  await expect.poll(() => events).toContain('frame');
  clock.stop();
  port1.close();
  expect(events[0]).toBe('change');
});
