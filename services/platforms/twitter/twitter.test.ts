import type { TwitterService } from 'services/integrations/twitter';
import { expect, test } from 'vitest';
import { startPlatforms } from '../platforms.fixture';

test('a broadcast on X is started, counted and ended once the line is back; without premium the user is told', async () => {
  const { getPlatformService, online, prepareStream, target, notices } =
    await startPlatforms('twitter');
  const twitter = getPlatformService('twitter');
  expect(await twitter.fetchViewerCount!()).toBe(0);
  await prepareStream('twitter', { title: 'Hi', chatType: 3 });
  expect(await twitter.fetchViewerCount!()).toBe(67);
  online.fail(/end$/, 'hang-up', 1);
  await twitter.afterStopStream!();
  expect(online.twitter.broadcasts).toMatchObject([
    { key: target().key, settings: { title: 'Hi', chat_option: '3' }, hasEnded: true },
  ]);

  online.twitter.hasPremium = false;
  await expect(prepareStream('twitter')).rejects.toMatchObject({
    type: 'X_PREMIUM_ACCOUNT_REQUIRED',
  });
  expect(notices()).toEqual([expect.stringContaining('X premium')]);
});

test('a broadcast on X is still ended after the next stream has begun, unless that was given the same', async () => {
  const { getPlatformService, online, prepareStream } = await startPlatforms('twitter');
  const { broadcasts } = online.twitter;
  const replace = async () => {
    online.fail(/end$/, 'hang-up', 1);
    const end = getPlatformService('twitter').afterStopStream!();
    await prepareStream('twitter', {});
    await end;
  };
  await prepareStream('twitter', { title: 'Hi' });
  await replace();
  expect(broadcasts).toMatchObject([{ hasEnded: true }, { hasEnded: false }]);
  // It gives the id of the last one again.
  broadcasts.pop();
  await replace();
  expect(broadcasts).toMatchObject([{ hasEnded: true }, { hasEnded: false }]);
});

test('the link for posts is made in one window, and ended on the server', async () => {
  const { getService, online, sent, receive } = await startPlatforms('twitch');
  const link = getService<TwitterService>('TwitterService');
  const { getIpc } = await import('shell/client/ipc');
  getIpc().invoke = () => new Promise(() => {});
  const linking = link.openLinkTwitterDialog();
  await link.openLinkTwitterDialog();
  const windows = sent.filter(([channel]) => channel === 'embedded-open');
  expect(windows).toHaveLength(1);

  expect((await fetch(link.linkTwitterUrl())).ok).toBe(true);
  const { url } = await fetch(`${online.originOf('maker')}/tarvo/twitter/link/allow`);
  receive(`embedded-navigated ${windows[0][1]}`, url);
  await linking;
  expect(link.state).toMatchObject({ linked: true, screenName: 'ann_x' });
  expect(link.views.url).toBe(`${online.originOf('twitch')}/ann`);
  link.setQuillmarchUrl(true);
  expect(link.views.url).toBe(`${online.originOf('maker')}/ann/home`);

  await link.unlinkTwitter();
  expect([link.state.linked, online.twitter.isLinkedForPosts]).toEqual([false, false]);
});
