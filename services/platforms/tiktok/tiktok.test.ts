/*
 * Runs the TikTok service against a simulated site and checks how the user's standing steers it.
 * The standing decides the scope, and the scope decides whether a key is requested, typed in or
 * refused. Within each test one session goes on through several standings, so later steps depend
 * on what earlier ones left behind.
 */
import { expect, test } from 'vitest';
import { EPlatformCallResult } from '../platform-interface';
import { startPlatforms } from '../platforms.fixture';
import type { TikTokService } from '.';

async function start() {
  const studio = await startPlatforms('tiktok');
  const tiktok = studio.getService<TikTokService>('TikTokService');
  await tiktok.prepopulateInfo();
  return { ...studio, tiktok, site: studio.online.tiktok };
}

test('the standing with TikTok decides the scope', async () => {
  const { tiktok, site } = await start();
  const { Success, TikTokStreamScopeMissing, TikTokScopeOutdated } = EPlatformCallResult;
  // The rows share one service, so each must overwrite what the row before left: "rejected" turns
  // the request to reapply on, and "outdated" must turn it off again.
  for (const [standing, result, scope, asksToReapply] of [
    ['approved', Success, 'approved', false],
    ['legacy', Success, 'legacy', false],
    ['never-applied', TikTokStreamScopeMissing, 'never-applied', false],
    ['rejected', TikTokStreamScopeMissing, 'denied', true],
    ['outdated', TikTokScopeOutdated, 'relog', false],
  ] as const) {
    site.standing = standing;
    expect([await tiktok.validatePlatform(), tiktok.scope, tiktok.promptReapply]).toEqual([
      result,
      scope,
      asksToReapply,
    ]);
  }
  // The site is still at "outdated" from the last row.
  await expect(tiktok.prepopulateInfo()).rejects.toMatchObject({ type: 'TIKTOK_SCOPE_OUTDATED' });
});

test('an approved user gets a key, others enter one; neither outlasts its stream', async () => {
  const { tiktok, site, online, prepareStream, target, openedPages, notices } = await start();
  await prepareStream('tiktok', { title: 'Hi', game: (await tiktok.searchGames('zz'))[0].id });
  await tiktok.afterGoLive();
  expect(target().key).toBe(site.broadcasts[0].key);
  expect(openedPages()).toEqual([tiktok.dashboardUrl]);
  await tiktok.afterStopStream();
  expect(site.broadcasts).toMatchObject([{ hasEnded: true, settings: { category: '' } }]);
  expect(notices()).toEqual([expect.stringContaining('Replay')]);

  // Same session, new standing: the service has to read it again before the next start takes
  // server and key from the settings.
  site.standing = 'legacy';
  await tiktok.prepopulateInfo();
  await prepareStream('tiktok', { serverUrl: 'rtmp://own/live', streamKey: 'by-hand' });
  expect(target()).toMatchObject({ server: 'rtmp://own/live', key: 'by-hand' });
  // The last broadcast has ended: there is none to end again.
  online.fail(/\/end$/, 500);
  await tiktok.afterStopStream();
  expect(tiktok.state.settings).toMatchObject({ serverUrl: '', streamKey: '' });
});

test('a refused start shows a box, which closes without opening a page', async () => {
  const { tiktok, site, online, prepareStream, boxes, openedPages } = await start();
  site.standing = 'rejected';
  await expect(prepareStream('tiktok')).rejects.toMatchObject({ type: 'TIKTOK_USER_BANNED' });
  expect(tiktok.scope).toBe('denied');
  const [box] = boxes.state.boxes;
  expect(box.buttons![box.cancelId!]).toBe('Close');
  boxes.answer(box.id, box.cancelId!);

  // The site still counts the user as rejected, so the scope is set by hand; only then does the
  // start get as far as its request, which fails with 500.
  tiktok.setLiveScope('approved');
  online.fail(/stream\/start/, 500);
  await expect(prepareStream('tiktok')).rejects.toMatchObject({
    type: 'TIKTOK_GENERATE_CREDENTIALS_FAILED',
    status: 500,
  });
  expect(tiktok.scope).toBe('relog');
  // That of the second failure alone.
  expect(openedPages()).toEqual([tiktok.dashboardUrl]);
});
