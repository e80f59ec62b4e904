/*
 * Checks the path from bytes to portals in three steps. First, messages are written, cut up and
 * read back without a socket. Then a played desktop answers, refuses, ends a session, leaves and
 * stops, in an order where each step builds on the state before it. Last, a portal and a bus that
 * say nothing must lead to rejections, with faked time in place of a long wait.
 */
import { startSilentBus } from 'test/helpers/session-bus';
import { PlayedPortal } from 'test/stand-ins/portal';
import { expect, test, vi } from 'vitest';
import { type BusMessage, MessageType, readMessages, writeMessage } from './bus-messages';
import { Portal, PortalRefusal } from './portal';
import { hasSilentBus, SessionBus } from './session-bus';

test('values of every kind pass, in messages that come in pieces', () => {
  // Has 17 complete types, one for each value of the body. The empty a(ii) covers an array that
  // has padding but no items.
  const signature = 'ybnqiuxtdsogva{sv}a(ii)(sas)ay';
  const body = [
    ...[1, true, -2, 3, -4, 5, -6, 7, 0.5, 'Grüße, 世界', '/a/b', 'a{sv}'],
    ...[['(sd)', ['in a variant', 1.5]], { one: ['s', 'text'], two: ['au', [1, 2]] }],
    ...[[], ['more', ['and', 'more']], [1, 2, 3]],
  ];
  const message: BusMessage = { type: MessageType.signal, serial: 9, path: '/a', signature, body };
  const read = structuredClone(message);
  // Variants are written with a signature but read as bare values, which concerns the variant at
  // 12 and the dictionary at 13.
  read.body[12] = ['in a variant', 1.5];
  read.body[13] = { one: 'text', two: [1, 2] };

  const bytes = Buffer.concat([writeMessage(message), writeMessage({ ...message, serial: 10 })]);
  const seen: BusMessage[] = [];
  let waiting = Buffer.alloc(0);
  // Pieces of 7 bytes are shorter than the 16 that a message starts with, so even its lengths
  // arrive in parts.
  for (let at = 0; at < bytes.length; at += 7) {
    const { messages, rest } = readMessages(Buffer.concat([waiting, bytes.subarray(at, at + 7)]));
    seen.push(...messages);
    waiting = Buffer.from(rest);
  }
  expect(seen).toEqual([read, { ...read, serial: 10 }]);
  // Long enough to pass the check for 16 bytes, so it is the first byte that gives it away.
  expect(() => readMessages(Buffer.from('HTTP/1.1 400 Bad Request'))).toThrow('no message');
});

test('the user answers a portal, ends its session, and the bus goes', async () => {
  const desktop = await PlayedPortal.start();
  const bus = await SessionBus.open(desktop.environment);
  expect(await hasSilentBus(desktop.environment)).toBe(false);
  const portal = new Portal(bus, 'GlobalShortcuts');
  let ended = 0;
  const session = await portal.openSession(() => ended++);
  expect(desktop.openSessions).toEqual([session.handle]);

  const keys = [['talk', { description: ['s', 'Talk'], preferred_trigger: ['s', 'CTRL+a'] }]];
  const bind = () => portal.request('BindShortcuts', 'oa(sa{sv})s', [session.handle, keys, '']);
  expect(await bind()).toEqual({
    shortcuts: [['talk', { description: 'Talk', trigger_description: 'CTRL+a' }]],
  });
  desktop.answer = 'no';
  await expect(bind()).rejects.toThrow(PortalRefusal);
  await expect(new Portal(bus, 'Inhibit').property('version')).rejects.toThrow('There is no');

  desktop.endSession(session.handle);
  await expect.poll(() => ended).toBe(1);
  desktop.answer = 'nothing';
  // The expectation is attached before the desktop leaves, so the rejection finds a handler.
  const left = expect(bind()).rejects.toThrow("The desktop's portal has ended");
  // The session and three binds make four requests. By the time the last one arrives, the portal
  // already listens for the loss of its owner.
  await expect.poll(() => desktop.requests.length).toBe(4);
  desktop.leave();
  await left;
  await desktop.stop();
  await expect(bind()).rejects.toThrow('The session bus is gone');
  await expect(SessionBus.open(desktop.environment)).rejects.toThrow();
  await expect(SessionBus.open({})).rejects.toThrow('There is no session bus');
});

test('nobody waits for ever for a portal or a bus that hangs', async () => {
  const desktop = await PlayedPortal.start();
  const bus = await SessionBus.open(desktop.environment);
  desktop.hang();
  const silentBus = await startSilentBus();

  // Only intervals are faked; other timers and the sockets run on.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const silentEnvironment = { DBUS_SESSION_BUS_ADDRESS: silentBus.address };
  const silent = [
    new Portal(bus, 'ScreenCast').property('version'),
    SessionBus.open(silentEnvironment),
  ];
  const isSilent = hasSilentBus(silentEnvironment);
  const outcomes = Promise.allSettled(silent);
  // Goes beyond the 25 seconds that a call or an opening waits and the 3 of hasSilentBus. All
  // three waits have begun by now, since none of them awaits anything before starting its clock.
  vi.advanceTimersByTime(30_000);
  vi.useRealTimers();
  expect(await outcomes).toMatchObject(
    silent.map(() => ({ reason: { message: expect.stringMatching(/doesn't answer$/) } })),
  );
  expect(await isSilent).toBe(true);
  silentBus.stop();
  await desktop.stop();
});
