import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readPicture } from 'test/helpers/film';
import { expect, onTestFinished, test } from 'vitest';
import { startOnlineServices } from '.';

function sendRed(address: string) {
  // The source never ends, hence the kill below. The noise keeps the encoder from shrinking a
  // plain colour to less than a recording needs to count.
  const input = ['-re', '-f', 'lavfi', '-i', 'color=red:160x90,noise=alls=20:allf=t'];
  const output = ['-c:v', 'libx264', '-preset', 'ultrafast', '-g', '10', '-f', 'flv', address];
  const sender = spawn('ffmpeg', [...input, ...output], { stdio: 'ignore' });
  onTestFinished(() => void sender.kill('SIGKILL'));
  return sender;
}

test('an ingest admits its own keys alone, and the relay forwards to its targets', async () => {
  const online = await startOnlineServices({ withIngests: true });
  onTestFinished(() => online.stop());
  const { ingests, relay, twitch } = online;
  const own = ingests.handOut('custom');
  // Only the refusal ends this endless stream, so the exit shows that the attempt is already
  // listed.
  await once(sendRed(`${ingests.addressOf('twitch')}/${own.key}`), 'exit');
  expect(ingests.streams).toEqual([{ ingest: 'twitch', key: own.key, isAdmitted: false }]);

  relay.keys.landscape = online.account.tokens.issue('relay-key');
  relay.targets = [
    { id: 1, platform: 'twitch', streamKey: twitch.streamKey },
    { id: 2, platform: 'relay', streamKey: `${own.server}/${own.key}` },
    { id: 3, platform: 'trovo', streamKey: online.trovo.streamKey, mode: 'portrait' },
  ];
  sendRed(`${ingests.addressOf('relay')}/${relay.keys.landscape}`);
  for (const name of ['twitch', 'custom'] as const) {
    const [red, green] = (await readPicture(await ingests.recording(name), 0))(80, 45);
    expect(red - green).toBeGreaterThan(150);
  }
  expect(ingests.streams.map(({ ingest }) => ingest)).not.toContain('trovo');
}, 90_000);
