import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { eventually } from 'test/helpers/eventually';
import { endProcess } from 'test/helpers/processes';
import { reply, XServer } from 'util/desktop/x-server';
import { afterEach, expect, test, vi } from 'vitest';
import { DisplaySleepBlocker } from './display-sleep';

const fail = (message: string) => {
  throw new Error(message);
};

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

test('the desktop counts no idle time while the display is kept awake', async () => {
  const display: PrivateDisplay = await startDisplay();
  const server = await XServer.connect(display.name, fail);
  const saver = await server.extension('screen-saver');
  const idle = async () =>
    (await reply<{ idle: number }>(done => saver.QueryInfo(server.root, done))).idle;
  const blocker = new DisplaySleepBlocker(display.name, fail);
  await eventually(async () => expect(await idle()).toBeGreaterThan(2000));
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  await blocker.setBlocking(true);
  vi.advanceTimersByTime(30_000);
  await eventually(async () => expect(await idle()).toBeLessThan(1500));
  await blocker.setBlocking(false);
  expect(vi.getTimerCount()).toBe(0);
  server.client.close();
  await display.stop();
});

test('the screen saver of the desktop is asked for as long as it holds', async () => {
  const bus = spawn('dbus-daemon', ['--session', '--nofork', '--print-address']);
  const [address] = await once(bus.stdout, 'data');
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', String(address).trim());
  const monitor = spawn('dbus-monitor', ['--session']);
  let seen = '';
  monitor.stdout.on('data', data => {
    seen += data;
  });
  await eventually(() => expect(seen).toContain('NameLost'));
  seen = '';

  const blocker = new DisplaySleepBlocker(undefined, fail);
  await blocker.setBlocking(true);
  await eventually(() => expect(seen).toMatch(/member=Inhibit\s+string "Quillmarch Rirevur"/));
  expect(seen).not.toMatch(/NameOwnerChanged.*\s+string ":1.\d+"\s+string ":1.\d+"\s+string ""/);
  await blocker.setBlocking(false);
  // Its caller has left the bus.
  const left = /NameOwnerChanged.*\s+string ":1.\d+"\s+string ":1.\d+"\s+string ""/;
  await eventually(() => expect(seen).toMatch(left));
  await endProcess(monitor);
  await endProcess(bus);
});
