import type { SettingsService } from 'services/settings';
import type { WebsocketService } from 'services/websocket';
import { eventually } from 'test/helpers/eventually';
import type { Fault } from 'test/stand-ins/online-services';
import { expect, test, vi } from 'vitest';
import { linksCall, startAccount } from './account.fixture';

vi.setConfig({ testTimeout: 60_000 });

/** With the record that an earlier run has left. */
async function startKnown() {
  const studio = await startAccount();
  studio.user.takeRecord(studio.online.account.makeRecord('twitch', 'youtube'));
  return studio;
}

test('whatever the servers answer at the start, the user keeps login, links and scenes', async () => {
  const { online, user, scenes, collections, sceneNames } = await startKnown();
  await collections.initialize();
  scenes.createScene('Mine');
  const faults: Fault[] = ['html', 'cut', 'hang-up', 401, { body: {} }, { body: [] }, 'nothing'];
  for (const fault of faults) {
    const end = online.fail(/./, fault);
    await user.autoLogin();
    end();
    expect(user.isLoggedIn).toBe(true);
    expect(user.views.linkedPlatforms).toEqual(['twitch', 'youtube']);
    expect(sceneNames()).toContain('Mine');
  }
});

test('the start goes on without a sync when the first answer is slow, and takes it later', async () => {
  const { online, user, collections } = await startKnown();
  online.account.link('trovo');
  const sync = vi.spyOn(collections, 'safeSync');
  const { release } = online.hold(linksCall);
  await user.autoLogin();
  expect([user.isLoggedIn, collections.collectionLoaded]).toEqual([true, true]);
  expect(sync).not.toHaveBeenCalled();
  release();
  await eventually(() => expect(user.views.linkedPlatforms).toContain('trovo'));
});

test.each([
  ['expired', 'Your Twitch access token has expired'],
  ['missing_scope', 'requires additional permissions'],
  [undefined, 'Your login has expired'],
])('a login that no longer counts (%s) ends without waiting for its box', async (error, text) => {
  const { online, user, boxes, messages, showsLogin } = await startKnown();
  online.account.links.twitch!.validationError = error;
  online.account.mustLogInAgain = !error;
  await user.autoLogin();
  await eventually(() => expect(messages()).toEqual([expect.stringContaining(text)]));
  expect([user.state.auth, user.state.isRelog]).toEqual([undefined, true]);
  expect(online.account.mustLogInAgain).toBe(false);
  expect(showsLogin).not.toHaveBeenCalled();
  boxes.answer(boxes.state.boxes[0].id, 0);
  await eventually(() => expect(showsLogin).toHaveBeenCalledWith({ isLogin: true }));
});

test('a start at which Twitch wants two factors says why the user is logged out', async () => {
  const { online, user, messages } = await startKnown();
  online.twitch.hasTwoFactor = false;
  await user.autoLogin();
  await eventually(() => expect(user.state.auth).toBeUndefined());
  expect(messages()).toEqual([expect.stringContaining('Two-factor authentication is required')]);
});

test("the socket brings each event once, and follows the account's changes", async () => {
  const { online, user, messages, getService } = await startKnown();
  const { account, events } = online;
  const socket = getService<WebsocketService>('WebsocketService');
  const heard: string[] = [];
  socket.socketEvent.subscribe(({ type }) => heard.push(type));
  vi.spyOn(getService<SettingsService>('SettingsService'), 'showSettings').mockReturnValue();
  await user.autoLogin();
  await eventually(() => expect(events.connections).toBe(1));
  await user.startAuth('instagram', 'internal', true);
  const { release } = online.hold('GET /api/v5/tarvo/socket-token');
  socket.openSocketConnection();
  socket.openSocketConnection();
  await eventually(() => expect(events.connections).toBe(0));
  release();
  await eventually(() => expect(events.connections).toBe(1));

  account.link('kick');
  account.unlink('youtube');
  account.unlink('twitch');
  events.send({ type: 'account_merged' });
  await eventually(() =>
    expect(user.views.linkedPlatforms).toEqual(['twitch', 'instagram', 'kick']),
  );
  events.send({ type: 'qmid.force_logout' });
  await eventually(() => expect(messages()).toEqual([expect.stringContaining('log back in')]));
  expect([user.isLoggedIn, heard]).toEqual([false, ['account_merged', 'qmid.force_logout']]);
  await eventually(() => expect(events.connections).toBe(0));
});
