import { expect, test, vi } from 'vitest';
import { startPlatforms } from '../platforms.fixture';
import type { FacebookService } from '.';

async function start() {
  const studio = await startPlatforms('facebook');
  const facebook = studio.getService<FacebookService>('FacebookService');
  return { ...studio, facebook, site: studio.online.facebook };
}

test('a stream goes to the chosen page, with the token of that page', async () => {
  const { facebook, site, prepareStream, target } = await start();
  await facebook.prepopulateInfo();
  expect(facebook.state.settings).toMatchObject({ pageId: '3101', groupId: '3201' });
  expect(facebook.state.userAvatar).toMatch(/^data:image\/.+;base64,./);

  await prepareStream('facebook', { title: 'Hi', pageId: '3102' });
  await facebook.putChannelInfo({ ...facebook.state.settings, title: 'New' });
  const [video] = site.liveVideos.values();
  expect(video).toMatchObject({ destination: '3102', title: 'New' });
  expect(target().key).toBe(video.stream_url.split('/').at(-1));
  expect(new URL(facebook.chatUrl).searchParams.get('fbVideoId')).toBe(video.id);
  expect([await facebook.fetchViewerCount(), await facebook.fetchFollowers()]).toEqual([34, 560]);
  await vi.waitFor(() => expect(site.chosenPageId).toBe('3102'), 10_000);
});

test('scheduled videos are listed, go live and are removed', async () => {
  const { facebook, site, prepareStream } = await start();
  await facebook.prepopulateInfo();
  const privacy = { value: 'SELF' } as const;
  const schedule = (title: string, hours: number) =>
    facebook.scheduleStream(Date.now() + hours * 3_600_000, {
      ...facebook.state.settings,
      title,
      privacy,
    });
  const [soon, later] = [await schedule('Soon', 2), await schedule('Later', 25)];
  const page = { destinationType: 'page', destinationId: '3101' } as const;
  expect(await facebook.fetchAllVideos(true)).toMatchObject([{ title: 'Soon', ...page }]);
  await facebook.removeLiveVideo(later.id, page);
  await prepareStream(
    'facebook',
    await facebook.fetchStartStreamOptionsForVideo(soon.id, 'page', '3101'),
  );
  expect([...site.liveVideos.values()]).toMatchObject([
    { id: soon.id, status: 'LIVE_NOW', privacy },
  ]);
  await vi.waitFor(() => expect(site.chosenPageId).toBe('3101'), 10_000);
});

test('without pages and groups the timeline is left; an account that may not stream is told', async () => {
  const { facebook, site, online, prepareStream, notices } = await start();
  site.pages = [];
  online.fail(/me\/groups/, 500);
  await facebook.prepopulateInfo();
  expect(facebook.state.settings.destinationType).toBe('me');
  expect(facebook.state.outageWarning).toContain('groups is currently unavailable');

  site.isEligible = false;
  await expect(prepareStream('facebook')).rejects.toMatchObject({
    type: 'FACEBOOK_STREAMING_DISABLED',
  });
  expect(notices()).toEqual([expect.stringContaining('not eligible')]);
});
