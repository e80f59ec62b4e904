import { spawn } from 'node:child_process';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { eventually } from 'test/helpers/eventually';
import { endProcess } from 'test/helpers/processes';
import { PlayedPortal } from 'test/stand-ins/portal';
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

test.each([
  { session: 'on X', display: '', isPlayed: true, asked: 'saver' },
  { session: 'in a Wayland session', display: 'wayland-0', isPlayed: true, asked: 'portal' },
  { session: 'on Wayland without a portal', display: 'wayland-0', isPlayed: false, asked: 'saver' },
])(
  '$session the $asked is asked, for as long as it holds',
  async ({ display, isPlayed, asked }) => {
    const desktop = await PlayedPortal.start();
    if (!isPlayed) desktop.leave();
    vi.stubEnv('WAYLAND_DISPLAY', display);
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', desktop.environment.DBUS_SESSION_BUS_ADDRESS);
    const monitor = spawn('dbus-monitor', ['--session']);
    let seen = '';
    monitor.stdout.on('data', data => {
      seen += data;
    });
    await eventually(() => expect(seen).toContain('NameLost'));
    seen = '';

    const blocker = new DisplaySleepBlocker(undefined, fail);
    await blocker.setBlocking(true);
    const saver =
      /interface=org.freedesktop.ScreenSaver; member=Inhibit\s+string "Quillmarch Rirevur"/;
    if (asked === 'saver') await eventually(() => expect(seen).toMatch(saver));
    else await eventually(() => expect(desktop.inhibitions).toEqual([12]));
    expect([saver.test(seen), desktop.inhibitions.length]).toEqual(
      asked === 'saver' ? [true, 0] : [false, 1],
    );
    // Its caller has left the bus.
    const left = /NameOwnerChanged.*\s+string ":1.\d+"\s+string ":1.\d+"\s+string ""/;
    expect(seen).not.toMatch(left);
    await blocker.setBlocking(false);
    await eventually(() => expect(seen).toMatch(left));
    await endProcess(monitor);
    await desktop.stop();
  },
);
