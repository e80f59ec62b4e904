/*
 * Checks a Trovo go-live that starts with nothing read, then a direct update of the channel and
 * both counts.
 */
import { expect, test } from 'vitest';
import { startPlatforms } from '../platforms.fixture';
import type { TrovoService } from '.';

test('a go-live without the window reads the channel first, and keeps its title', async () => {
  const { getService, online, prepareStream, target } = await startPlatforms('trovo');
  const trovo = getService<TrovoService>('TrovoService');
  // With the tokens expired beforehand, the go-live passes only if its requests get a new one.
  online.expireTokens('trovo');
  await prepareStream('trovo');
  expect(target()).toMatchObject({ server: trovo.rtmpServer, key: online.trovo.streamKey });
  expect(online.trovo.title).toBe('Hello from Trovo');
  expect(trovo.state.channelInfo.gameImage).toContain('/covers/743');

  await trovo.putChannelInfo({ title: 'New', game: (await trovo.fetchGame('Art'))!.id });
  expect(online.trovo).toMatchObject({ title: 'New', gameId: '810' });
  expect([await trovo.fetchViewerCount(), await trovo.fetchFollowers()]).toEqual([45, 78]);
});
