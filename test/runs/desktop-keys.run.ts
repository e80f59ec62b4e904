/*
 * Checks push to talk on a desktop that hands out global hotkeys itself, with a played portal on
 * the session bus in the desktop's place. The key is bound on the Hotkeys page, the studio opens
 * its portal session after that page is left, and the test then sends key signals and watches the
 * microphone. It ends with the portal going away while the key is held.
 */
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { eventually } from 'test/helpers/eventually';
import { makeFolder } from 'test/helpers/folder';
import { bindKey } from 'test/helpers/hotkeys-page';
import { Preview } from 'test/helpers/preview';
import { openSettings } from 'test/helpers/settings';
import { RunningStudio } from 'test/helpers/studio';
import { PlayedPortal } from 'test/stand-ins/portal';
import { afterAll, beforeAll, expect, test } from 'vitest';

let display: PrivateDisplay;
let desktop: PlayedPortal;
let studio: RunningStudio;

beforeAll(async () => {
  [display, desktop] = await Promise.all([startDisplay(), PlayedPortal.start()]);
  const wayland = { WAYLAND_DISPLAY: 'wayland-0', XDG_DATA_HOME: makeFolder() };
  studio = new RunningStudio({
    environment: { ...display.environment, ...wayland },
    sessionBus: desktop.environment.DBUS_SESSION_BUS_ADDRESS,
  });
  await Preview.find(studio);
});
afterAll(async () => {
  await studio.closeAndRemoveData();
  await Promise.all([display.stop(), desktop.stop()]);
});

/**
 * Reads the state again until it matches, since key signals reach the studio with some delay.
 */
const becomesMuted = (muted: boolean) =>
  eventually(async () => {
    const sources = `sm.getResource('AudioService').views.getSources()`;
    const voice = `${sources}.find(source => source.name === 'Mic/Aux')`;
    expect(await studio.evaluate('main', `${voice}.muted`)).toBe(muted);
  });

test('the desktop gives the key to talk, and the microphone closes when it goes', async () => {
  const page = await openSettings(studio, 'Hotkeys');
  await page.getByText('Your desktop gives out hotkeys').waitFor();
  await page.getByRole('button', { name: 'Mic/Aux' }).click();
  await bindKey(page, 'Push to Talk', 'Control+F9');
  // With push to talk bound and no key held, the microphone has to be closed.
  await becomesMuted(true);
  // No session is open while the Hotkeys page is in use; going to Appearance brings one.
  expect(desktop.openSessions).toEqual([]);
  await page.getByRole('menuitem', { name: 'Appearance' }).click();
  await eventually(() => expect(desktop.openSessions).toHaveLength(1));

  await page.getByRole('menuitem', { name: 'Hotkeys' }).click();
  await page.getByRole('button', { name: 'Mic/Aux' }).click();
  await page.getByText('On your desktop: CTRL+F9').waitFor();
  // The desktop keeps it from the page.
  const unmute = page.getByRole('textbox', { name: 'Unmute', exact: true });
  await unmute.click();
  // The key is sent anew on each try, because the field may not be listening yet at the first.
  // Each press is released, so the microphone can be closed again afterwards.
  await eventually(async () => {
    desktop.key('F9+ctrl', 'Activated');
    desktop.key('F9+ctrl', 'Deactivated');
    expect(await unmute.inputValue()).toMatch(/^Ctrl\+F9/);
  });
  await becomesMuted(true);

  // This press gets no release: the microphone is open when the desktop leaves, and has to close
  // without one.
  desktop.key('F9+ctrl', 'Activated');
  await becomesMuted(false);
  desktop.leave();
  await becomesMuted(true);
  await page.getByText('Your desktop gives the studio no hotkeys').waitFor();
});
