import { expect, test } from 'vitest';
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
