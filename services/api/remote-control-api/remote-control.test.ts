/*
 * Drives the remote control service against a simulated relay and phones, from listing devices and
 * answering requests to reconnecting, logging out and switching off halfway. `start` logs a user
 * in and hands out helpers that poll until an expectation holds, because the relay's messages
 * arrive on their own time. The configuration call is failed, counted or held to steer the moment
 * at which a connection comes about.
 */
import { hostname } from 'node:os';
import { startAccount } from 'services/user/account.fixture';
import { connectPhone, requestLine } from 'test/helpers/api-client';
import { eventually } from 'test/helpers/eventually';
import { expect, test } from 'vitest';
import type { RemoteControlService } from '.';

const configurationCall = 'GET /api/v5/tarvo/modules/mobile-remote-io/config';

async function start() {
  const studio = await startAccount();
  const remote = studio.getService<RemoteControlService>('RemoteControlService');
  const logIn = () => studio.user.startAuth('twitch', 'external');
  // The flag is still off at this first login, so it opens nothing and each test connects when it
  // chooses.
  await logIn();
  const devices = () => remote.connectedDevices.devices.map(({ deviceName }) => deviceName);
  return {
    ...studio,
    remote,
    logIn,
    // The order of names matters too, and a call without names waits for an empty list.
    lists: (...names: string[]) => eventually(() => expect(devices()).toEqual(names)),
    hasConnections: (count: number) =>
      eventually(() => expect(studio.online.remoteRelay.connections).toBe(count)),
  };
}

test('phones are listed and answered, also after the relay has dropped the studio', async () => {
  const { online, remote, lists, hasConnections, sceneNames } = await start();
  const phone = connectPhone(online, 'Phone');
  await remote.createQuillmarchRemoteConnection();
  await lists('Phone');
  // A client under the studio's own host name must stay out of the list that is checked next.
  connectPhone(online, hostname());
  const [tablet] = [connectPhone(online, 'Tablet'), connectPhone(online, 'Watch')];
  await lists('Phone', 'Tablet', 'Watch');
  tablet.close();
  // Index 2 is the Watch. It is sent away by the studio while the tablet leaves by itself, so both
  // ways out are covered.
  remote.disconnectDevice(remote.connectedDevices.devices[2].socketId);
  await lists('Phone');

  // One failure makes three calls in all: the first connection, the attempt that gets the 500, and
  // the retry that succeeds.
  online.fail(configurationCall, 500, 1);
  online.remoteRelay.dropConnections();
  await eventually(() => expect(online.requestsTo(configurationCall)).toHaveLength(3));
  await hasConnections(1);
  // Asks for the stream, so that the scene created below arrives as an event. This is also the
  // first of the three responses counted there.
  await phone.call('ScenesService', 'sceneAdded');
  const create = (id: number, name: string) =>
    requestLine(id, 'ScenesService', 'createScene', name);
  // An id of 0 is falsy and counts as missing, so this scene must not be created.
  phone.write(create(0, 'No id'));
  // Two requests in one message: only 'First' is carried out, and 'Second' gets no response.
  phone.write(create(7, 'First') + create(8, 'Second'));
  await eventually(() => expect(phone.responses).toHaveLength(3));
  expect(phone.responses[1].error?.message).toBe(' id is required;');
  expect(phone.events).toMatchObject([{ data: { name: 'First' } }]);
  expect(sceneNames()).toEqual(['Scene', 'First']);
  expect(await phone.call('UserService', 'apiToken')).toBe('');
  await phone.call('UserService', 'overlaysUrl');
  await eventually(() => expect(phone.events.at(-1)?.data).toContain('login_token=&r='));
  await expect(phone.call('FileManagerService', 'read', '/')).rejects.toThrow('not available');
  await expect(phone.call('PlatformAppsService', 'loadUnpackedApp', '/', 'a')).rejects.toThrow(
    'not available',
  );
  await expect(phone.call('RecordingModeService', 'uploadToStorage', '/')).rejects.toThrow(
    'not available',
  );

  // Bad JSON is answered first and then switches the whole feature off, which the connection
  // count, the list and the flag each show.
  phone.write('nonsense');
  await eventually(() => expect(phone.responses.at(-1)?.error?.code).toBe(-32600));
  await hasConnections(0);
  await lists();
  expect(remote.state.enabled).toBe(false);
});

test('a logout closes the relay, and the next login opens it', async () => {
  const { online, remote, user, logIn, lists, hasConnections } = await start();
  connectPhone(online, 'Phone');
  await remote.createQuillmarchRemoteConnection();
  await lists('Phone');
  await user.logOut();
  await hasConnections(0);
  await lists();
  // Still on after the logout, which is why the login below needs no further call to connect.
  expect(remote.state.enabled).toBe(true);
  await logIn();
  await lists('Phone');
});

test('a connection that is switched off while its configuration is on the way never opens', async () => {
  const { online, remote, lists } = await start();
  // Holding the answer places `disconnect` exactly between the request for the configuration and
  // its arrival.
  const { arrived, release } = online.hold(configurationCall);
  const first = remote.createQuillmarchRemoteConnection();
  await arrived;
  remote.disconnect();
  release();
  await first;
  expect(remote.state.enabled).toBe(false);

  // The first would have arrived before this one.
  connectPhone(online, 'Phone');
  await remote.createQuillmarchRemoteConnection();
  await lists('Phone');
  expect(online.remoteRelay.connections).toBe(1);
});
