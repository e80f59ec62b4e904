import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { WidgetType } from 'services/widgets/widgets-data';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { dismissTips } from 'test/helpers/editor';
import { logInEverywhere } from 'test/helpers/go-live';
import { Preview } from 'test/helpers/preview';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { type OnlineServices, startOnlineServices } from 'test/stand-ins/online-services';
import { afterAll, beforeAll, expect, test } from 'vitest';

let display: PrivateDisplay;
let online: OnlineServices;
let studio: RunningStudio;

const evaluate = <T>(expression: string) => studio.evaluate<T>('main', expression);
const call = <T>(service: string, method: string, ...args: unknown[]) =>
  evaluate<T>(`sm.getResource('${service}').actions.return.${method}(...${JSON.stringify(args)})`);

beforeAll(async () => {
  [display, online] = await Promise.all([startDisplay(), startOnlineServices()]);
  online.apps.installed = ['scoreboard'];
  online.apps.devMode = true;
  const environment = { ...display.environment, ...online.environment };
  studio = new RunningStudio({ environment, args: ['--adv-settings'] });
  await Preview.find(studio);
  await dismissTips(studio);
  await logInEverywhere(studio, online);
});
afterAll(async () => {
  await studio.closeAndRemoveData();
  await Promise.all([display.stop(), online.stop()]);
});

/** The registry's own lines: a view that is added there must be opened here. */
const registeredViews = Array.from(
  readFileSync(new URL('../../views/registry/components.ts', import.meta.url), 'utf8').matchAll(
    /^ {2}([A-Z]\w+)(?=[:,])/gm,
  ),
  ([, name]) => name,
);

/** The main window shows them from the start, or another view does. */
const partsOfOthers = [
  ...['Chat', 'Display', 'LiveDock', 'Loader', 'NotificationsArea', 'PerformanceMetrics'],
  ...['PlatformLogo', 'SideNav', 'StartStreamingButton', 'StudioEditor', 'StudioFooter'],
  ...['TestWidgets', 'TitleBar', 'Blank', 'BrowserView', 'PlatformAppPageView'],
  ...['PlatformAppProperties', 'TallylineProperties'],
];

const addSource = async (type: string, settings: object = {}, options: object = {}) => {
  const args = [`A ${type}`, type, settings, options];
  return evaluate<string>(
    `sm.getResource('SourcesService').createSource(...${JSON.stringify(args)}).sourceId`,
  );
};

/** Waits until a view stands there, and tells when it has failed. */
async function expectView(name: string, page: Page) {
  const isThere = `document.querySelector('#app > *') && !document.querySelector('[class*="waiting"]')`;
  const read = () =>
    studio.evaluate<string | null>(
      page,
      `${isThere} ? document.body.innerText || 'no text' : null`,
    );
  const text = await waitFor(name, read);
  expect(text, name).not.toMatch(/Something went wrong|not available in this version/);
}

test('every service starts', async () => {
  const names = await evaluate<string[]>(
    `[...sm.services].filter(([, { _isHelperFor }]) => !_isHelperFor).map(([name]) => name)`,
  );
  expect(names.length).toBeGreaterThan(80);
  for (const name of names) {
    expect(await call('InternalApiService', 'getResourceScheme', name), name).toBeTruthy();
  }
});

// Some eighty windows and pages, one after another.
test('every view of the registry shows itself', async () => {
  const shown = new Set(partsOfOthers);

  const pages: Record<string, object> = {
    ...{ BrowseOverlays: {}, PatchNotes: {}, PlatformAppMainPage: { appId: 'scoreboard' } },
    ...{ PlatformAppStore: {}, PlatformMerge: { platform: 'youtube' }, LayoutEditor: {} },
    ...{ AlertboxLibrary: {}, RecordingHistory: {}, StreamScheduler: {}, Highlighter: {} },
    ...{ Grow: {}, ThemeAudit: {}, Onboarding: {}, Studio: {} },
  };
  const main = await studio.page('main');
  for (const [name, params] of Object.entries(pages)) {
    await call('NavigationService', 'navigate', name, params);
    await expectView(name, main);
    shown.add(name);
  }

  const child = await studio.page('child');
  const showDialog = async (service: string, method: string, ...args: unknown[]) => {
    await call(service, method, ...args);
    const { componentName, title } = await evaluate<{ componentName: string; title: string }>(
      `sm.getResource('WindowsService').state.child`,
    );
    await waitFor(title, async () => (await child.title()) === title);
    await expectView(componentName, child);
    shown.add(componentName);
  };
  const color = await addSource('color_source');
  const page = await addSource('browser_source');
  const sources = [
    ...[color, page, await addSource('screen_capture')],
    await addSource('text_gdiplus', {}, { propertiesManager: 'tallylines' }),
    await addSource('image_source', {}, { propertiesManager: 'iconLibrary' }),
    await addSource(
      'browser_source',
      {},
      {
        propertiesManager: 'platformApp',
        propertiesManagerSettings: { appId: 'scoreboard', appSourceId: 'board' },
      },
    ),
  ];
  for (const widgetType of Object.values(WidgetType).filter(Number.isInteger)) {
    const options = { propertiesManager: 'widget', propertiesManagerSettings: { widgetType } };
    sources.push(await addSource('browser_source', {}, options));
  }
  for (const source of sources) await showDialog('SourcesService', 'showSourceProperties', source);
  await showDialog('SourcesService', 'showShowcase');
  await showDialog('SourcesService', 'showAddSource', 'color_source');
  await showDialog('SourcesService', 'showRenameSource', color);
  await showDialog('SourcesService', 'showInteractWindow', page);
  await showDialog('SourcesService', 'showGuestCamProperties');
  await showDialog('SourceFiltersService', 'showSourceFilters', color);
  await showDialog('TransitionsService', 'showSceneTransitions');
  await showDialog('ScenesService', 'showNameScene');
  await showDialog('ScenesService', 'showNameFolder', {});
  await showDialog('AudioService', 'showAdvancedSettings');
  await showDialog('NotificationsService', 'showNotifications');
  await showDialog('RecentEventsService', 'showFilterMenu');
  await showDialog('RecentEventsService', 'showSafeModeWindow');
  await showDialog('SceneCollectionsService', 'showManageWindow');
  await showDialog('TroubleshooterService', 'showTroubleshooter', 'FRAMES_LAGGED');
  await showDialog('StreamingService', 'showGoLiveWindow');
  await showDialog('StreamingService', 'showEditStream');
  await showDialog('SettingsService', 'showSettings', 'General');

  const queryParams = { sourceId: color, appId: 'scoreboard', pageSlot: 'top_nav' };
  for (const name of registeredViews.filter(name => !shown.has(name))) {
    const options = { componentName: name, size: { width: 900, height: 700 }, queryParams };
    const windowId = await call<string>('WindowsService', 'createOneOffWindow', options);
    await expectView(name, await studio.page(windowId));
    await call('WindowsService', 'closeOneOffWindow', windowId);
  }
}, 240_000);

test('the studio ends in order, and has told of no error', async () => {
  await studio.close();
  expect(await studio.ended).toBe(0);
  expect(studio.log.match(/.*\[error\].*/g)).toBeNull();
  expect(readFileSync(join(studio.userData, 'appState'), 'utf8')).toContain('"clean_exit"');
});
