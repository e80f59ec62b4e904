import { expect, test, vi } from 'vitest';
import { EPlatformCallResult } from '../platform-interface';
import { startPlatforms } from '../platforms.fixture';
import type { TwitchService } from '.';

async function start() {
  const studio = await startPlatforms('twitch');
  return { ...studio, twitch: studio.getService<TwitchService>('TwitchService') };
}

test('a go-live sets key and channel, and a second one without the window keeps the labels', async () => {
  const { twitch, online, prepareStream, target } = await start();
  Object.assign(online.twitch.channel, {
    tags: ['Speedrun'],
    content_classification_labels: ['MatureGame', 'Gambling'],
  });
  await twitch.prepopulateInfo();
  expect(twitch.state.settings).toMatchObject({
    title: 'Hello from Twitch',
    game: 'Chess',
    tags: ['Speedrun'],
    contentClassificationLabels: ['Gambling'],
  });
  await prepareStream('twitch', {
    title: 'Lab',
    game: 'Science & Technology',
    tags: ['English'],
    contentClassificationLabels: ['Gambling'],
    isBrandedContent: true,
  });
  // Twitch would soon refuse the flag.
  for (let n = 0; n < 3; n++) await prepareStream('twitch');
  expect(target()).toMatchObject({
    service: 'Twitch',
    server: 'auto',
    key: online.twitch.streamKey,
  });
  expect(online.twitch.channel).toMatchObject({
    title: 'Lab',
    game_id: '920',
    tags: ['English'],
    content_classification_labels: ['MatureGame', 'Gambling'],
    is_branded_content: true,
  });
});

test('tags of one account are not those of the next', async () => {
  const { twitch, online, user, dropAccount } = await start();
  await twitch.putChannelInfo({ title: 'Hi', tags: ['Mine'] });
  dropAccount();
  online.twitch.channel.tags = ['Theirs'];
  user.takeRecord(online.account.makeRecord('twitch'));
  await twitch.prepopulateInfo();
  expect(twitch.tags).toEqual(['Theirs']);
});

test('an update leaves out tags that are refused or not permitted, and fails for a banned title', async () => {
  const { twitch, online, notices } = await start();
  await twitch.putChannelInfo({
    title: 'Hi',
    game: 'Unlisted',
    tags: ['Forbidden1', 'Fine', 'FORBIDDEN2', 'two words', 'LongerThanTwitchTakesItAtAll'],
  });
  expect(online.twitch.channel).toMatchObject({ tags: ['Fine'], game_name: '' });
  expect(twitch.tags).toEqual(['Fine']);
  expect(notices()).toEqual([
    expect.stringMatching(/rules: forbidden1, forbidden2$/),
    expect.stringMatching(/letters: two words, LongerThanTwitchTakesItAtAll$/),
  ]);

  online.twitch.scopes = [];
  await twitch.putChannelInfo({ title: 'Again', tags: ['Other'] });
  expect(online.twitch.channel).toMatchObject({ title: 'Again', tags: ['Fine'] });
  // Whoever has logged in with other permissions is led to a new login.
  await expect(twitch.fetchStreamKey()).rejects.toMatchObject({
    type: 'TWITCH_MISSED_OAUTH_SCOPE',
  });

  await expect(twitch.putChannelInfo({ title: 'forbidden' })).rejects.toMatchObject({
    type: 'TWITCH_BANNED_WORDS',
    platform: 'twitch',
  });
  await expect(twitch.putChannelInfo({ title: 'Hi', game: 'Unknown' })).rejects.toThrow('Unknown');
  online.fail('PATCH /helix/channels', 'html');
  await expect(twitch.putChannelInfo({ title: 'Hi' })).rejects.toMatchObject({
    platform: 'twitch',
  });
  expect(twitch.state.settings.title).toBe('Again');

  // The refusal to renew a login is the maker's, in another shape.
  online.fail(/twitch\/refresh/, { status: 401, message: 'Log in again' });
  online.expireTokens('twitch');
  await expect(twitch.fetchStreamKey()).rejects.toMatchObject({ details: 'Log in again' });
});

test('the check at the login, permissions, categories and chat', async () => {
  const { twitch, online } = await start();
  expect(await twitch.validatePlatform()).toBe(EPlatformCallResult.Success);
  online.twitch.hasTwoFactor = false;
  expect(await twitch.validatePlatform()).toBe(EPlatformCallResult.TwitchTwoFactor);
  expect(twitch.state.keyRefusal).toBe('Two-factor authentication is required');
  online.fail(/streams\/key/, 500);
  expect(await twitch.validatePlatform()).toBe(EPlatformCallResult.Error);
  expect(await twitch.fetchUserInfo()).toEqual({ username: 'ann' });

  await Promise.all([twitch.validateTagsScope(), twitch.validatePollsScope()]);
  expect(twitch.state).toMatchObject({ hasUpdateTagsPermission: true, hasPollsPermission: false });

  const search = async (text: string) => (await twitch.searchGames(text)).map(({ name }) => name);
  expect(await search('& tech')).toEqual(['Science & Technology']);
  expect(await search('Un')).toEqual(['Unlisted']);
  expect((await twitch.fetchGame('Art'))?.image).toMatch(/30x40$/);

  await twitch.sendChatMessage('Hello');
  await vi.waitFor(() => expect(online.twitch.chatMessages).toEqual(['Hello']), 10_000);
});
