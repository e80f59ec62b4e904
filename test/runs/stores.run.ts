import type { Page } from 'playwright-core';
import { breakOutScript, keptIn } from 'test/helpers/break-out';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { dismissTips } from 'test/helpers/editor';
import { findFreePort } from 'test/helpers/free-port';
import { logInWithTwitch } from 'test/helpers/login';
import { Preview } from 'test/helpers/preview';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { type OnlineServices, startOnlineServices } from 'test/stand-ins/online-services';
import { afterAll, beforeAll, expect, test } from 'vitest';

const overlayCall = 'GET /marketplace/harbour.overlay';

let online: OnlineServices;
let display: PrivateDisplay;
let studio: RunningStudio;
let apiPort: number;
let main: Page;
let overlayUrl: string;

const call = (service: string, code: string) =>
  studio.evaluate('main', `sm.getResource('${service}').${code}`);
const navigate = (page: string, params = {}) =>
  call('NavigationService', `navigate('${page}', ${JSON.stringify(params)})`);
const currentPage = () => expect.poll(() => call('NavigationService', 'state.currentPage'));
const click = (name: string) => main.getByRole('button', { name, exact: true }).click();
const loadedApps = () =>
  expect.poll(() => call('PlatformAppsService', 'state.loadedApps.map(app => app.id)'));

/** Once the first or the second document at that address has loaded. */
const findStore = (part: string, arrival: 'navigate' | 'reload' = 'navigate') =>
  waitFor(`the page ${part}`, async () => {
    const contexts = main.context().browser()!.contexts();
    const page = contexts
      .flatMap(context => context.pages())
      .find(page => page.url().includes(part));
    const readArrival = `document.readyState === 'complete' && performance.getEntriesByType('navigation')[0].type`;
    const found = page && (await studio.evaluate(page, readArrival).catch(() => false));
    return found === arrival ? page : undefined;
  });

/** The page may be gone before it answers. */
const press = (store: Page, label: string) =>
  studio
    .evaluate(
      store,
      `[...document.querySelectorAll('button')].find(button => button.textContent === '${label}').click()`,
    )
    .catch(() => {});

async function dismissFailure(reason: string) {
  await main.getByText(`The theme could not be installed. ${reason}`).waitFor();
  await click('OK');
}

beforeAll(async () => {
  [online, display, apiPort] = await Promise.all([
    startOnlineServices(),
    startDisplay(),
    findFreePort(),
  ]);
  overlayUrl = `${online.originOf('maker')}/marketplace/harbour.overlay`;
  studio = new RunningStudio({
    environment: { ...display.environment, ...online.environment },
    apiPort,
  });
  await Preview.find(studio);
  await dismissTips(studio);
  main = await logInWithTwitch(studio);
  await waitFor('the collection', () => call('AppService', 'state.loading === false'));
});
afterAll(async () => {
  await studio.closeAndRemoveData();
  await display.stop();
  await online.stop();
});

test('a library that cannot be reached says so; a click there installs an overlay', async () => {
  online.fail('GET /api/v5/tarvo/login/token', 500, 1);
  await navigate('BrowseOverlays');
  await main.getByText('This page could not be loaded.').waitFor();
  await click('Try Again');
  // It loads again when it has got the cookie of the language.
  const library = await findStore('/library?', 'reload');

  const foreign = overlayUrl.replace('127.0.0.1', 'localhost');
  await studio.evaluate(library, `quillmarchOBS.installOverlay('${foreign}', 'Foreign')`);
  await dismissFailure('Ignoring overlay install from untrusted host: localhost');
  expect(online.requestsTo(overlayCall)).toEqual([]);

  // The page ends with the install, so what it has shown is heard from outside.
  const shown: string[] = [];
  library.on('console', message => shown.push(message.text()));
  await studio.evaluate(
    library,
    'new MutationObserver(() => console.log(told.textContent)).observe(told, { childList: true })',
  );
  await press(library, 'Install the overlay');
  await currentPage().toBe('Studio');
  expect(shown).toContain('100 % downloaded');
  await (await Preview.find(studio)).shows(960, 540, [255, 255, 255]);
  await expect.poll(() => library.isClosed()).toBe(true);
});

test('the audit marks its video, and an inspection ends with the page', async () => {
  const caching = () =>
    expect.poll(() => call('SettingsService', 'views.values.Advanced.fileCaching'));
  const sceneId = await call('ScenesService', `createScene('Red', { makeActive: true }).id`);
  await call(
    'ScenesService',
    `createAndAddSource('${sceneId}', 'Red', 'color_source', { color: 0xff0000ff })`,
  );
  await navigate('ThemeAudit');
  await main.getByRole('heading', { name: 'Theme Audit: Harbour' }).waitFor();
  await caching().toBe(false);
  await main.getByRole('tab', { name: 'Media Sources' }).click();
  const resolution = main.getByText('Resolution: 1920 x 1080');
  await resolution.getByRole('img', { name: 'CRITICAL' }).waitFor();
  await click('Inspect');
  await main.getByText(/^CPU: [\d.]+%$/).waitFor();

  await navigate('Studio');
  await caching().toBe(true);
  await (await Preview.find(studio)).shows(100, 100, [255, 0, 0]);
});

test('the step after linking installs only from the library, and outlasts a failure', async () => {
  const params = { platform: 'twitter', overlayUrl, overlayName: 'Harbour' };
  const foreign = overlayUrl.replace('127.0.0.1', 'localhost');
  const before = online.requestsTo(overlayCall).length;
  await navigate('PlatformMerge', { ...params, overlayUrl: foreign });
  await click('Connect');
  await click('Install Harbour');
  await dismissFailure('Ignoring overlay install from untrusted host: localhost');
  expect(online.requestsTo(overlayCall)).toHaveLength(before);

  await navigate('PlatformMerge', { ...params, overlayName: 'Quay', showInstallStep: true });
  online.fail(overlayCall, 500, 1);
  await click('Install Quay');
  await dismissFailure('');
  await click('Install Quay');
  await currentPage().toBe('Studio');
  await (await Preview.find(studio)).shows(960, 540, [255, 255, 255]);
});

test('an alert theme is installed and announced', async () => {
  await navigate('AlertboxLibrary');
  await press(await findStore('/alert-box-themes'), 'Install the theme');
  await currentPage().toBe('Studio');
  expect(await call('SourcesService', 'views.sources.map(source => source.name)')).toContain(
    'Harbour Alerts',
  );
  await expect
    .poll(() =>
      call('NotificationsService', 'state.notifications.map(note => note.message).join()'),
    )
    .toContain('Alert Box Theme installed & activated.');
  // The cookie of the language has lasted.
  expect(online.requestsTo('GET /alert-box-themes')).toHaveLength(1);
});

test('the app store installs, hears of a payment, uninstalls, and reaches nothing else', async () => {
  await call('HighlighterService', `SET_HIGHLIGHTER_VERSION('1.0.0')`);
  await navigate('PlatformAppStore');
  const store = await findStore('/library/app-store');
  await press(store, 'Install plain');
  await loadedApps().toEqual(['plain']);
  await call('PlatformAppStoreService', 'paypalAuthSuccess()');
  await expect.poll(() => store.locator('p').textContent()).toBe('The payment is allowed');
  await press(store, 'Uninstall plain');
  await loadedApps().toEqual([]);

  expect(await studio.evaluate(store, await breakOutScript(studio, apiPort))).toEqual(keptIn);
  for (const address of [`'file:///etc/passwd'`, `location.origin + '/tip/ann'`]) {
    await studio.evaluate(store, `quillmarchOBS.openLinkInBrowser(${address})`);
  }
  expect(await call('ScenesService', 'views.scenes.map(scene => scene.name)')).not.toContain(
    'Smuggled',
  );
  await expect.poll(() => online.browser.opened.at(-1)).toContain('/tip/ann');
  expect(online.browser.opened.join()).not.toContain('file:');

  await press(store, 'My apps');
  await main.getByText('Other installed apps:').waitFor();
  // Its address has been used, so another theme needs a new one.
  await call('CustomizationService', `setTheme('day-theme')`);
  await expect.poll(() => store.isClosed()).toBe(true);
  await press(await findStore('/library/app-store'), 'My apps');
  await click('Uninstall');
  await main.getByText('Other installed apps:').waitFor({ state: 'detached' });
});
