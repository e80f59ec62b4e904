import type { Page } from 'playwright-core';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { eventually } from 'test/helpers/eventually';
import { openLayersDemo } from 'test/helpers/layers-demo';
import { screenOf } from 'test/helpers/screen';
import { RunningStudio } from 'test/helpers/studio';
import { siteColor, startWebSite, type WebSite } from 'test/stand-ins/web-site';
import { afterAll, beforeAll, expect, test } from 'vitest';

let display: PrivateDisplay;
let screen: ReturnType<typeof screenOf>;
let site: WebSite;
let studio: RunningStudio;
let host: Page;

beforeAll(async () => {
  [display, site] = await Promise.all([startDisplay(), startWebSite()]);
  screen = screenOf(display);
  studio = new RunningStudio({ environment: display.environment });
});
afterAll(async () => {
  await studio.closeAndRemoveData();
  await display.stop();
  site.stop();
});

/** Below the title bar, the buttons and the line of results. */
const pageTop = 120;
const requested = () => site.requests.map(({ path }) => path);
const open = (windowId: string, path: string, partition?: string, x = 100) =>
  openLayersDemo(studio, windowId, { x, y: 100 }, { src: site.address + path, partition });
const press = (name: string) => host.getByRole('button', { name, exact: true }).click();

test('a page of the web lies in its place and follows its window', async () => {
  host = await open('host', '/set', 'persist:user');
  await screen.at(110, 590).toBe(siteColor);
  await screen.at(890, 100 + pageTop + 2).toBe(siteColor);
  await screen.at(890, 100 + pageTop - 2).not.toBe(siteColor);
  await expect.poll(() => host.locator('output').textContent()).toBe(`${site.address}/set`);

  await screen.xdotool('getactivewindow', 'windowmove', 1000, 400);
  await screen.at(1790, 890).toBe(siteColor);
  await screen.at(110, 590).not.toBe(siteColor);
});

test('it takes typing, steps aside for a question and a menu, and returns as it was', async () => {
  await screen.clickToType(1050, 400 + pageTop + 20);
  await screen.xdotool('type', 'a');
  await eventually(() => expect(requested()).toContain('/typed/a'));

  await studio.evaluate(
    'main',
    `sm.getResource('MessageBoxesService').actions.show({ message: 'Wait', windowId: 'host' })`,
  );
  await screen.at(1790, 890).not.toBe(siteColor);
  // The question has got the keys from the page.
  await screen.xdotool('key', 'Return');
  await screen.at(1790, 890).toBe(siteColor);

  await press('Menu');
  await screen.at(1790, 890).not.toBe(siteColor);
  await screen.xdotool('key', 'Escape');
  await screen.at(1790, 890).toBe(siteColor);

  await screen.clickToType(1090, 400 + pageTop + 20);
  await screen.xdotool('type', 'b');
  await eventually(() => expect(requested()).toEqual(['/set', '/typed/a', '/typed/ab']));
});

test('it ends with the page that made it, also when that one crashes', async () => {
  const countPages = () =>
    host
      .context()
      .pages()
      .filter(page => page.url().startsWith(site.address)).length;
  const doomed = await open('doomed', '/', 'persist:user');
  await screen.at(110, 590).toBe(siteColor);
  await eventually(() => expect(countPages()).toBe(2));

  // The window loads its page again, which then gets no page of the web.
  site.isDown = true;
  const session = await doomed.context().newCDPSession(doomed);
  session.send('Page.crash').catch(() => {});
  await screen.at(110, 590).not.toBe(siteColor);
  await eventually(() => expect(countPages()).toBe(1));
  await studio.evaluate('main', `sm.getResource('WindowsService').closeOneOffWindow('doomed')`);
});

test('a page that can not be loaded says so, and can be tried again', async () => {
  site.isDown = true;
  host = await open('failing', '/set', 'guest');
  await host.getByText('This page could not be loaded.').waitFor();
  await host.getByRole('button', { name: 'Try Again' }).focus();
  site.isDown = false;
  await host.keyboard.press('Enter');
  await screen.at(110, 590).toBe(siteColor);
});

test('after a restart its cookie is there in a lasting partition, and in no other', async () => {
  await studio.close();
  studio = new RunningStudio({ folder: studio.folder, environment: display.environment });
  site.requests.length = 0;
  const partitions = { user: 'persist:user', other: 'persist:other', guest: 'guest', default: '' };
  for (const [name, partition] of Object.entries(partitions)) {
    await open(name, `/${name}`, partition);
    await eventually(() => expect(requested()).toContain(`/${name}`));
  }
  expect(site.requests).toEqual([
    { path: '/user', cookie: 'login=yes' },
    { path: '/other' },
    { path: '/guest' },
    { path: '/default' },
  ]);
});
