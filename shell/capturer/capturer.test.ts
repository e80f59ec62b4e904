import { decode } from 'fast-png';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { ProgramWindow } from 'test/helpers/program-window';
import { PlayedPortal } from 'test/stand-ins/portal';
import { ownWindowClass } from 'util/desktop/windows';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { listCaptureSources } from './index';

const { meanwhile } = vi.hoisted(() => ({ meanwhile: vi.fn() }));
// Between the list and the pictures.
vi.mock('util/desktop/windows', async importOriginal => {
  const original = await importOriginal<typeof import('util/desktop/windows')>();
  const listWindows: typeof original.listWindows = server =>
    original.listWindows(server).finally(meanwhile);
  return { ...original, listWindows };
});

let display: PrivateDisplay;

beforeAll(async () => {
  display = await startDisplay('1200x800');
});
afterAll(() => display.stop());

function read(address?: string) {
  if (!address) return undefined;
  const { width, height, channels, data } = decode(Buffer.from(address.split(',')[1], 'base64'));
  return { width, height, lastPixel: [...data.slice(-channels)] };
}

test('lists the windows of other programs; one that closes meanwhile costs only its entry', async () => {
  const open = (windowClass: string, colour: number) =>
    ProgramWindow.open(display.name, { windowClass, colour, width: 900, height: 300 });
  const covered = await open('Covered', 0x102030);
  const closing = await open('Closing', 0xffffff);
  const minimized = await open('Minimized', 0xffffff);
  const own = await open(ownWindowClass, 0xffffff);
  const icon = (size: number, colour: number) => [size, size, ...Array(size * size).fill(colour)];
  const cutShort = [40, 40, 0];
  const icons = [...icon(2, 0), ...icon(32, 0x80ff0000), ...cutShort];
  covered.server.writeNumbers(covered.number, '_NET_WM_ICON', 'CARDINAL', icons);
  for (const window of [covered, own]) window.place({ x: 0, y: 0 });
  await minimized.minimize();
  const id = await covered.id();

  meanwhile.mockImplementationOnce(() => closing.close());
  const sources = await listCaptureSources(display.name, {
    types: ['window'],
    fetchWindowIcons: true,
  });
  expect(
    sources.map(({ name, thumbnail, appIcon }) => [name, read(thumbnail), read(appIcon)]),
  ).toEqual([
    [
      'Covered',
      { width: 300, height: 100, lastPixel: [0x10, 0x20, 0x30] },
      { width: 32, height: 32, lastPixel: [0xff, 0, 0, 0x80] },
    ],
    // The window manager gives it an icon of its own.
    ['Minimized', undefined, expect.anything()],
  ]);
  expect(sources[0].id).toBe(id);
  for (const window of [covered, minimized, own]) window.close();
});

test('in a Wayland session there is one screen, which names what it needs', async () => {
  vi.stubEnv('WAYLAND_DISPLAY', 'wayland-0');
  const findMissing = async () => {
    const [screen, ...others] = await listCaptureSources(display.name, { types: ['screen'] });
    expect([screen.id, others]).toEqual(['portal', []]);
    return screen.missing;
  };
  const portal = await PlayedPortal.start();
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', portal.environment.DBUS_SESSION_BUS_ADDRESS);
  expect(await findMissing()).toBeUndefined();
  portal.hang();
  expect(await findMissing()).toBeUndefined();
  await portal.stop();
  expect(await findMissing()).toBe('xdg-desktop-portal-wlr');
  vi.stubEnv('XDG_CURRENT_DESKTOP', 'ubuntu:GNOME');
  expect(await findMissing()).toBe('xdg-desktop-portal-gnome');
  vi.stubEnv('PATH', '');
  expect(await findMissing()).toMatch(/, gstreamer1.0-tools, .*, gstreamer1.0-pipewire$/);
  vi.unstubAllEnvs();
});
