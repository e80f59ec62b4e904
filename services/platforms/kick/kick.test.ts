import { expect, test } from 'vitest';
import { startPlatforms } from '../platforms.fixture';
import type { KickService } from '.';

test('a stream on Kick, from its start to its end', async () => {
  const { getService, online, prepareStream, target } = await startPlatforms('kick');
  const kick = getService<KickService>('KickService');
  await kick.prepopulateInfo();
  expect(kick.state).toMatchObject({ settings: { game: '743' }, gameName: 'Chess' });
  await prepareStream('kick', { title: 'Hi', game: '' });
  expect(online.kick.broadcasts).toMatchObject([
    { key: target().key, settings: { category: '15' } },
  ]);

  await kick.putChannelInfo({ title: 'A & B', game: (await kick.fetchGame('Art'))!.id });
  expect([online.kick.title, kick.state.gameName]).toEqual(['A & B', 'Art']);
  expect(await kick.fetchViewerCount()).toBe(56);
  await kick.afterStopStream();
  expect(kick.state).toMatchObject({ streamKey: '', ingest: '' });
});

test('what Kick refuses fails, each in its own way', async () => {
  const { getPlatformService, online, prepareStream } = await startPlatforms('kick');
  const kick = getPlatformService('kick');
  for (const [fault, type] of [
    [{ body: { rtmp: 'rtmp://kick' } }, 'KICK_STREAM_KEY_MISSING'],
    [{ body: { key: 'key' } }, 'KICK_START_STREAM_FAILED'],
    [500, 'KICK_START_STREAM_FAILED'],
    ['hang-up', 'PLATFORM_REQUEST_FAILED'],
  ] as const) {
    online.fail(/stream\/start/, fault, 1);
    await expect(prepareStream('kick')).rejects.toMatchObject({ type, platform: 'kick' });
  }
  for (const fault of [{ body: { success: false } }, 500]) {
    online.fail(/^PUT/, fault, 1);
    await expect(kick.putChannelInfo({ title: 'New' })).rejects.toMatchObject({
      type: 'PLATFORM_REQUEST_FAILED',
    });
  }
  expect(kick.state.settings.title).toBe('');
  online.fail(/kick\/info/, 'html', 1);
  await expect(kick.prepopulateInfo()).rejects.toThrow();
  online.expireTokens('kick');
  await expect(kick.prepopulateInfo()).rejects.toMatchObject({ type: 'KICK_SCOPE_OUTDATED' });
});
