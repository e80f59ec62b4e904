import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Dialog } from 'test/helpers/dialog';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { dismissTips, dropFiles } from 'test/helpers/editor';
import { makeFolder } from 'test/helpers/folder';
import { openGallery } from 'test/helpers/gallery';
import { logInWithTwitch } from 'test/helpers/login';
import { paint } from 'test/helpers/paint';
import { Preview } from 'test/helpers/preview';
import { chooseInShowcase } from 'test/helpers/showcase';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { type OnlineServices, startOnlineServices } from 'test/stand-ins/online-services';
import { afterAll, beforeAll, expect, test } from 'vitest';

const folder = makeFolder();
const chosenFile = join(folder, 'red 100%.png');
let online: OnlineServices;
let display: PrivateDisplay;
let studio: RunningStudio;
let dialog: Dialog;
let lateAnswer: ReturnType<OnlineServices['hold']>;

const soon = <T>(read: () => Promise<T> | T) => expect.poll(read, { timeout: 20_000 });
const ask = <T>(service: string, member: string) =>
  studio.evaluate<T>('main', `sm.getResource('${service}Service').${member}`);

beforeAll(async () => {
  [online, display] = await Promise.all([startOnlineServices(), startDisplay()]);
  // Plays the user at the file dialog.
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho '${chosenFile}'\n`, { mode: 0o755 });
  const PATH = `${folder}:${online.environment.PATH}`;
  studio = new RunningStudio({
    environment: { ...display.environment, ...online.environment, PATH },
  });
  await Preview.find(studio);
  await dismissTips(studio);
  lateAnswer = online.hold('GET /api/v5/tarvo/tallylines/settings');
  await logInWithTwitch(studio);
  await waitFor('the event socket', async () => online.events.connections > 0);
  // A new account's scene has its first sources.
  await ask('Scenes', `createScene('Empty', { makeActive: true }).id`);
  dialog = await Dialog.find(studio);
}, 120_000);
afterAll(async () => {
  await studio.closeAndRemoveData();
  await display.stop();
  await online.stop();
});

test('a Tallyline is added and styled, and its pixels change with a follow', async () => {
  const { tallylines } = online;
  const label = `views.activeScene.getNodeByName('Tallyline')`;
  const text = () => ask('Scenes', `${label}.source.getSettings().text`);
  await chooseInShowcase(studio, 'Tallyline');
  await dialog.button('Add Source').click();
  await dialog.page.getByText('Use Custom Text Extents').waitFor();
  lateAnswer.release();
  await dialog.page.getByText('Pebblewick: $4.99').waitFor();
  expect(await text()).toBe('Bob: $25');

  // Neither edit gets its pause: one leaves with the choice, the other with the window.
  await dialog.type('Label Template', 'Top: {name}');
  await dialog.choose('Label Type', 'Most Recent Follower');
  await dialog.type('Label Template', '{name}!');
  await dialog.close();
  await soon(() => tallylines.settings).toMatchObject({
    all_time_top_donator: { format: 'Top: {name}' },
    most_recent_follower: { format: '{name}!' },
  });

  await ask('Scenes', `${label}.setTransform({ position: { x: 0, y: 0 }, scale: { x: 6, y: 6 } })`);
  const preview = await Preview.find(studio);
  await preview.shows(300, 250, [0, 0, 0]);
  tallylines.follow('████');
  await preview.shows(300, 250, [255, 255, 255]);
  expect(await text()).toBe('████!');

  expect(await ask('Tallylines', 'actions.return.restartSession()')).toBe(true);
  await preview.shows(300, 250, [0, 0, 0]);
});

test('a file goes through the gallery into the input that asked for one', async () => {
  const { page } = dialog;
  const dropped = await paint(join(folder, 'blue.png'), 'blue', '64x64');
  writeFileSync(chosenFile, readFileSync(await paint(join(folder, 'red.png'), 'red', '300x200')));
  await openGallery(studio);
  // The page is drawn before its window has the size, and what it holds moves then.
  await soon(() => studio.evaluate('child', '[innerWidth, innerHeight]')).toEqual([1000, 1000]);
  const input = page.locator('[data-type=mediaurl]').first();
  online.fail('GET /api/v5/tarvo/uploads', 500, 1);
  await dialog.button('Change Media', input).click();
  await page.getByText('The gallery could not be read.').waitFor();
  await dialog.button('Retry').click();
  await page.getByText('0KB/100MB').waitFor();
  expect(await page.getByText("You don't have any uploaded images!").count()).toBe(0);

  await dialog.button('Drag & Drop Upload').click();
  await dialog.button('red 100%.png').waitFor();
  expect(online.gallery.all[0].bytes).toEqual(readFileSync(chosenFile));
  await dropFiles(page, [dropped], { x: 600, y: 400 });
  await dialog.button('blue.png').click();
  await dialog.button('Delete').click();
  await dialog.button('OK').click();
  await dialog.button('blue.png').waitFor({ state: 'detached' });

  await page.getByRole('menuitem', { name: 'Stock Files' }).click();
  await dialog.button('sun.svg').click();
  expect(await dialog.button('beep.wav').count()).toBe(0);
  expect(await dialog.button('Delete').isDisabled()).toBe(true);
  await page.getByRole('menuitem', { name: 'My Uploads' }).click();
  await dialog.button('red 100%.png').dblclick();
  await soon(() => input.getAttribute('data-value')).toMatch(/red%20100%25\.png$/);
  const width = `document.querySelector('[data-type=mediaurl] img').naturalWidth`;
  await soon(() => studio.evaluate('child', width)).toBe(300);
});

test('the footer fires test alerts, and says when one is refused', async () => {
  const main = await studio.page('main');
  const footer = main.getByRole('contentinfo');
  const [link, tip] = ['Test Widgets', 'Tip'].map(name => dialog.button(name, footer));
  await link.click();
  await tip.click();
  await soon(() => online.widgets.alerts).toEqual(['donation']);
  online.fail(/\/test\/bits$/, 500);
  // A message stays for a few seconds only: look for it before causing it.
  await Promise.all([
    main.getByText('The test alert could not be sent.').waitFor(),
    dialog.button('Bits', footer).click(),
  ]);
  await link.click();
  await tip.waitFor({ state: 'detached' });
});

test('all this has left no error in the log, and no token', () => {
  expect(studio.log).not.toContain('[error]');
  expect(online.secrets.filter(secret => studio.log.includes(secret))).toEqual([]);
});
